/**
 * The binary form of the DevTools protocol: CBOR (RFC 8949) with two conventions. Each record and list is
 * wrapped in an envelope with its length, and text may be UTF-16 in a byte string. The browser uses it
 * internally, so a large message takes a third of the time of JSON, and bytes need no encoding.
 */

const start = { record: 0xbf, list: 0x9f, end: 0xff };
const simple = { false: 0xf4, true: 0xf5, null: 0xf6, double: 0xfb };
/**
 * The upper three bits of a value's first byte. The lower five hold the number or length itself,
 * or tell how many bytes it takes.
 */
const kind = { positive: 0x00, negative: 0x20, bytes: 0x40, text: 0x60 };
/**
 * Written before real bytes, since a byte string without it is read as UTF-16 text.
 */
const bytesFollow = 0xd6;
const envelopeHead = [0xd8, 0x18, 0x5a];
const envelopeSize = 7;

/** Text that is sent more than once is encoded only once. */
export class PreparedText {
  readonly bytes: Buffer;
  constructor(text: string) {
    this.bytes = Buffer.from(text);
  }
}

/** Returns the message in chunks, so that large ones need not be copied. */
export function encodeMessage(message: object): Buffer[] {
  const pieces: Buffer[] = [];
  let small = Buffer.allocUnsafe(1024);
  let used = 0;
  let size = 0;

  // Returns an index into the current `small`, so the caller must write there before anything else
  // reserves space.
  const reserve = (count: number): number => {
    if (used + count > small.length) {
      finishPiece();
      small = Buffer.allocUnsafe(Math.max(1024, count));
    }
    const at = used;
    used += count;
    size += count;
    return at;
  };
  // Keeps the unused rest of the buffer for later writes: after 100 of 1,024 bytes, `small`
  // becomes the remaining 924. Finished pieces share its memory but are never overwritten.
  const finishPiece = () => {
    if (used > 0) pieces.push(small.subarray(0, used));
    small = small.subarray(used);
    used = 0;
  };
  const writeByte = (byte: number) => {
    const at = reserve(1);
    small[at] = byte;
  };
  const writeNumber = (major: number, value: number) => {
    // Example: 23 becomes the single byte 17, and 24 becomes 1a 00 00 00 18 (hexadecimal).
    if (value < 24) return writeByte(major | value);
    const at = reserve(5);
    small[at] = major | 26;
    small.writeUInt32BE(value, at + 1);
  };
  const writeBytes = (major: number, bytes: Uint8Array) => {
    writeNumber(major, bytes.length);
    if (bytes.length < 512) {
      const at = reserve(bytes.length);
      return small.set(bytes, at);
    }
    // Longer contents become a piece of their own that shares the caller's memory, so the caller
    // must not change it before the pieces are written out. What is already in `small` has to go
    // first to keep the order, and `size` is raised by hand because `reserve` isn't involved.
    finishPiece();
    pieces.push(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength));
    size += bytes.length;
  };
  const writeValue = (value: unknown): void => {
    if (value === null) writeByte(simple.null);
    else if (typeof value === "boolean") writeByte(value ? simple.true : simple.false);
    else if (typeof value === "string") writeBytes(kind.text, Buffer.from(value));
    else if (typeof value === "number") writeAnyNumber(value);
    else if (value instanceof PreparedText) writeBytes(kind.text, value.bytes);
    else if (value instanceof Uint8Array) {
      writeByte(bytesFollow);
      writeBytes(kind.bytes, value);
    } else if (typeof value === "object") writeEnvelope(value);
    else throw new TypeError(`The protocol has no ${typeof value}`);
  };
  const writeAnyNumber = (value: number) => {
    // Fractions and integers of 2 ** 31 or more in magnitude go as doubles. A negative number n is
    // stored as -1 - n, so -25 becomes 24.
    if (Number.isInteger(value) && Math.abs(value) < 2 ** 31) {
      return value < 0 ? writeNumber(kind.negative, -1 - value) : writeNumber(kind.positive, value);
    }
    const at = reserve(9);
    small[at] = simple.double;
    small.writeDoubleBE(value, at + 1);
  };
  const writeEnvelope = (value: object) => {
    // The length is known only after the content, so the head is reserved now and filled in at the
    // end. `head` stays valid even if `small` is replaced meanwhile.
    const at = reserve(envelopeSize);
    const head = small.subarray(at, at + envelopeSize);
    // Taken after the head is reserved, so the length covers the content alone: an empty record
    // has length 2 and takes 9 bytes.
    const before = size;
    if (Array.isArray(value)) {
      writeByte(start.list);
      for (const item of value) writeValue(item);
    } else {
      writeByte(start.record);
      for (const [key, item] of Object.entries(value)) {
        // Left out as in JSON, whereas undefined in a list reaches `writeValue` and throws.
        if (item === undefined) continue;
        writeValue(key);
        writeValue(item);
      }
    }
    writeByte(start.end);
    head.set(envelopeHead);
    head.writeUInt32BE(size - before, envelopeHead.length);
  };

  writeValue(message);
  finishPiece();
  return pieces;
}

/**
 * Reads one value recursively, with `at` as the shared position. Real bytes are returned as views
 * of the input, not copies.
 */
export function decodeMessage(bytes: Buffer): unknown {
  let at = 0;
  const readLength = (first: number): number => {
    const short = first & 0x1f;
    if (short < 24) return short;
    // 24, 25, 26 and 27 mean that 1, 2, 4 or 8 bytes follow. Eight-byte numbers above 2 ** 53 lose
    // precision.
    const size = 2 ** (short - 24);
    at += size;
    return size === 8 ? Number(bytes.readBigUInt64BE(at - 8)) : bytes.readUIntBE(at - size, size);
  };
  const readSlice = (length: number) => {
    at += length;
    return bytes.subarray(at - length, at);
  };
  const readValue = (): unknown => {
    const first = readByte();
    switch (first) {
      case envelopeHead[0]:
        // The first byte is already read, hence the -1. The length is skipped unused, because
        // lists and records mark their own end.
        at += lengthOffset(bytes, at - 1) + 4 - 1;
        return readValue();
      case bytesFollow:
        return readSlice(readLength(readByte()));
      case simple.false:
        return false;
      case simple.true:
        return true;
      case simple.null:
        return null;
      case simple.double:
        return readSlice(8).readDoubleBE();
      case start.list:
        return readList();
      case start.record:
        return readRecord();
    }
    const length = readLength(first);
    switch (first & 0xe0) {
      case kind.positive:
        return length;
      case kind.negative:
        return -1 - length;
      case kind.bytes:
        return readSlice(length).toString("utf16le");
      case kind.text:
        return readSlice(length).toString();
    }
    throw new Error(`The browser sent an unknown kind of value: ${first}`);
  };
  const readByte = (): number => {
    const byte = bytes[at++];
    if (byte === undefined) throw new Error("The browser sent an incomplete message");
    return byte;
  };
  const readList = () => {
    const list: unknown[] = [];
    // At the end of the input `bytes[at]` is undefined, so `readValue` is called once more and
    // throws instead of the loop running on.
    while (bytes[at] !== start.end) list.push(readValue());
    at++;
    return list;
  };
  const readRecord = () => {
    const record: Record<string, unknown> = {};
    while (bytes[at] !== start.end) {
      const key = String(readValue());
      const value = readValue();
      // Pages control some of these keys, and assigning this one would change the record's prototype.
      if (key === "__proto__") Object.defineProperty(record, key, { value, enumerable: true });
      else record[key] = value;
    }
    at++;
    return record;
  };
  return readValue();
}

/** Older browsers leave the second byte of an envelope out. */
function lengthOffset(bytes: Buffer, envelopeAt: number): number {
  return bytes[envelopeAt + 1] === envelopeHead[1] ? 3 : 2;
}

/** Splits the pipe's byte stream into messages. */
export class MessageSplitter {
  private chunks: Buffer[] = [];
  /**
   * The total length of `chunks`; both must change together.
   */
  private size = 0;

  add(chunk: Buffer): Buffer[] {
    this.chunks.push(chunk);
    this.size += chunk.length;
    const messages: Buffer[] = [];
    for (;;) {
      const wanted = this.nextSize();
      if (wanted === undefined || this.size < wanted) return messages;
      // Chunks are joined only once a whole message is there, so a large one isn't copied again
      // with each chunk.
      const all = this.joined();
      messages.push(all.subarray(0, wanted));
      this.chunks = [all.subarray(wanted)];
      this.size -= wanted;
    }
  }

  private nextSize(): number | undefined {
    if (this.size < envelopeSize) return undefined;
    const first = this.chunks[0] ?? Buffer.alloc(0);
    // The head itself may be spread over several chunks, or the first chunk may be an empty rest.
    const head = first.length < envelopeSize ? this.joined() : first;
    const offset = lengthOffset(head, 0);
    // The whole message, head included: the short head in the tests gives 2 + 4 + 7 = 13 bytes.
    return offset + 4 + head.readUInt32BE(offset);
  }

  private joined(): Buffer {
    const all = this.chunks.length === 1 ? this.chunks[0] : undefined;
    if (all) return all;
    this.chunks = [Buffer.concat(this.chunks, this.size)];
    return this.chunks[0] as Buffer;
  }
}
