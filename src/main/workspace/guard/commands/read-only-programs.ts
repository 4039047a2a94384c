/** The options that a read-only program may be given without becoming able to change anything. */
export interface OptionSpec {
  /** Letters of flags, as in "-la". */
  readonly short?: string;
  /** Letters that take a value. They win over `short`. */
  readonly shortValue?: string;
  /**
   * Flags without a value, written without their dashes: "all" stands for "--all". The arguments
   * that hasOption compares do have the dashes, so its long names are written with them.
   */
  readonly long?: readonly string[];
  /** A name with "?" at its end takes a value only after "=". */
  readonly longValue?: readonly string[];
  /** Allows a count such as "-20". */
  readonly numeric?: true;
  /**
   * Zero is a real limit here, as for pwd and whoami, so a test for a missing limit has to compare
   * with undefined and not rely on truthiness.
   */
  readonly maxOperands?: number;
  /** A letter takes the next argument as its value also when more letters follow it, and these count too. */
  readonly valuesStandApart?: true;
  /** Options that read what links in a folder lead to. Such a link may lead out of the project. */
  readonly followsLinks?: (args: readonly string[]) => boolean;
  /**
   * For a rule that lists of letters and names can't express. It gets the arguments with their
   * dashes, and true means that they are acceptable. Only date has one, because there the
   * beginning of an argument decides.
   */
  readonly check?: (args: readonly string[]) => boolean;
}

/**
 * Splitting at any run of blanks lets a long list break across lines, since a line break with its
 * indentation counts as one separator. A list must begin and end with a word, or an empty name
 * would get into it.
 */
const names = (text: string): readonly string[] => text.split(/\s+/);

/** The letter stands in a cluster of short options, or one of the long options is given. */
const hasOption =
  (letter: string, ...long: readonly string[]) =>
  (args: readonly string[]): boolean =>
    args.some((arg) => (/^-[^-]/.test(arg) && arg.includes(letter)) || long.includes(arg));

/**
 * Each entry names what is permitted, so an option is kept out by leaving it off. That is why sort
 * has no "o" or "output", which write a file, fd has no "x" or "exec", which run a program, and
 * date has no "s" or "set", which change the clock. Before adding an option, look at what it does
 * in both the GNU and the BSD version of the program, as one letter can differ: "-f" of stat takes
 * a format on macOS and is a plain flag in GNU. A letter may stand in both strings, as "d" does
 * for du.
 */
const programs: Readonly<Record<string, OptionSpec>> = {
  pwd: { short: "LP", maxOperands: 0 },
  whoami: { maxOperands: 0 },
  uname: { short: "amnoprsv" },
  ls: {
    short: "1@ABCFGHLOPRSTUWabcdefghiklmnopqrstuvwx%,",
    long: names(
      `all almost-all human-readable classify reverse recursive directory color no-color si
      group-directories-first dereference inode numeric-uid-gid`,
    ),
    longValue: names("color? sort time-style format indicator-style hide ignore width time block-size"),
  },
  cat: {
    short: "bensuvtAET",
    long: names("number number-nonblank show-all show-ends show-tabs squeeze-blank"),
  },
  head: {
    short: "q",
    shortValue: "nc",
    long: names("quiet silent verbose"),
    longValue: names("lines bytes"),
    numeric: true,
  },
  tail: {
    short: "qrF",
    shortValue: "nbc",
    long: names("quiet silent verbose"),
    longValue: names("lines bytes"),
    numeric: true,
  },
  wc: { short: "clmwL", long: names("bytes chars lines words max-line-length") },
  file: {
    short: "bhiLIkNnz0",
    long: names("brief mime mime-type mime-encoding dereference no-dereference"),
  },
  stat: {
    short: "LlnqrsxF",
    shortValue: "ft",
    long: names("dereference terse"),
    longValue: names("format printf"),
  },
  du: {
    short: "aHhkLmPscgxA0d",
    shortValue: "dBI",
    long: names("human-readable summarize all total apparent-size si"),
    longValue: names("max-depth block-size exclude"),
  },
  df: {
    short: "aghHiklmPT",
    shortValue: "t",
    long: names("human-readable all local si portability"),
    longValue: names("type output?"),
  },
  tree: {
    short: "adlfxpugshDFqNQrtvUcSnCAJ",
    shortValue: "LPI",
    long: names("noreport dirsfirst gitignore du prune matchdirs ignore-case inodes device"),
    longValue: names("charset filelimit sort timefmt"),
    valuesStandApart: true,
  },
  which: { short: "as" },
  basename: { short: "as", shortValue: "s", long: names("multiple zero"), longValue: names("suffix") },
  dirname: { short: "z", long: names("zero") },
  realpath: {
    short: "qsLPemz",
    long: names("quiet no-symlinks canonicalize-existing canonicalize-missing logical physical strip zero"),
    longValue: names("relative-to relative-base"),
  },
  cmp: {
    short: "lsbx",
    shortValue: "in",
    long: names("verbose silent quiet print-bytes"),
    longValue: names("ignore-initial bytes"),
  },
  diff: {
    short: "abBdeEfhHiNnpqrsStTuUwyclZ",
    shortValue: "CDFILUWX",
    long: names(
      `brief report-identical-files recursive new-file unidirectional-new-file ignore-case
      ignore-all-space ignore-space-change ignore-blank-lines text unified context side-by-side
      suppress-common-lines minimal speed-large-files strip-trailing-cr expand-tabs initial-tab
      no-dereference show-c-function ignore-file-name-case no-ignore-file-name-case`,
    ),
    longValue: names(
      `unified? context? exclude exclude-from ignore-matching-lines label width color?
      show-function-line starting-file line-format palette tabsize from-file to-file horizon-lines`,
    ),
    numeric: true,
    // A recursive diff follows the links it meets unless "--no-dereference" is given. So "-ru"
    // gives true, "-ru" with "--no-dereference" gives false, and a diff without recursion gives
    // false. The letter is looked for anywhere in an argument with a single dash, so an attached
    // value counts too: "-Ibar" contains an "r" and is taken for recursive, which errs towards the
    // stricter answer.
    followsLinks: (args) => hasOption("r", "--recursive")(args) && !args.includes("--no-dereference"),
  },
  cut: {
    short: "nswz",
    shortValue: "bcdf",
    long: names("only-delimited complement zero-terminated"),
    longValue: names("bytes characters delimiter fields output-delimiter"),
  },
  tr: { short: "cCdsu" },
  sort: {
    short: "bcCdfghiMmnRrsuVz",
    shortValue: "ktS",
    long: names(
      `ignore-leading-blanks dictionary-order ignore-case general-numeric-sort human-numeric-sort
      month-sort numeric-sort random-sort reverse version-sort check merge stable unique zero-terminated`,
    ),
    longValue: names("key field-separator buffer-size sort check? parallel"),
  },
  // A second operand is a file that uniq writes.
  uniq: {
    short: "cdDiuz",
    shortValue: "fs",
    long: names("count repeated ignore-case unique zero-terminated"),
    longValue: names("skip-fields skip-chars check-chars all-repeated? group?"),
    numeric: true,
    maxOperands: 1,
  },
  grep: {
    short: "abcEFGhHiIlLnoqrRsTuUvwxyzZ",
    shortValue: "ABCdDefm",
    long: names(
      `extended-regexp fixed-strings basic-regexp perl-regexp ignore-case no-ignore-case invert-match
      word-regexp line-regexp count files-with-matches files-without-match only-matching quiet silent
      no-messages byte-offset with-filename no-filename line-number initial-tab null null-data text
      recursive dereference-recursive line-buffered binary`,
    ),
    longValue: names(
      `regexp file max-count after-context before-context context include exclude exclude-dir
      exclude-from color? colour? binary-files devices directories label`,
    ),
    numeric: true,
    followsLinks: hasOption("R", "--dereference-recursive"),
  },
  rg: {
    short: "iSsFwxvnNlcoqHhuUP0.LabIp",
    shortValue: "egtTABCmMjdErf",
    long: names(
      `ignore-case smart-case case-sensitive fixed-strings word-regexp line-regexp invert-match
      line-number no-line-number files-with-matches files-without-match count count-matches only-matching
      quiet with-filename no-filename hidden no-ignore no-ignore-vcs no-ignore-parent follow files
      type-list heading no-heading column json vimgrep pcre2 multiline multiline-dotall null text trim
      stats sort-files no-messages unrestricted binary no-config byte-offset passthru crlf no-unicode
      one-file-system max-columns-preview no-require-git ignore-file-case-insensitive
      glob-case-insensitive pretty include-zero`,
    ),
    longValue: names(
      `regexp glob iglob type type-not after-context before-context context max-count max-columns
      max-depth max-filesize threads color colors sort sortr replace file encoding engine path-separator
      field-match-separator field-context-separator context-separator type-add ignore-file`,
    ),
    followsLinks: hasOption("L", "--follow"),
  },
  // "pager" would run a program.
  ag: {
    short: "iswvlLcQGoaUtfuSHn0",
    shortValue: "ABCmG",
    long: names(
      `ignore-case smart-case case-sensitive word-regexp literal files-with-matches files-without-matches
      count hidden unrestricted nogroup group nocolor color column nobreak noheading null stats follow
      all-text all-types skip-vcs-ignores search-binary only-matching filename nofilename vimgrep`,
    ),
    longValue: names("after? before? context? max-count depth ignore ignore-dir file-search-regex"),
    followsLinks: hasOption("f", "--follow"),
  },
  fd: {
    short: "HIsiFgaLp0u1lq",
    shortValue: "dteEcjSo",
    long: names(
      `hidden no-ignore no-ignore-vcs no-ignore-parent unrestricted case-sensitive ignore-case glob regex
      fixed-strings absolute-path list-details follow full-path print0 prune quiet show-errors
      one-file-system no-require-git strip-cwd-prefix`,
    ),
    longValue: names(
      `max-depth min-depth exact-depth type extension exclude color threads size changed-within
      changed-before owner max-results base-directory search-path ignore-file and format path-separator
      strip-cwd-prefix? hyperlink?`,
    ),
  },
  // An operand without "+" sets the clock, also one that begins with "-" behind "--".
  date: {
    short: "uRj",
    shortValue: "rfI",
    // "+%Y", "-u" and "--utc" pass, while "01010000" doesn't. A bare "--" fails too, because a
    // further character must follow it, so no operand can hide behind it. A value has to be
    // attached to its letter: "-r0" passes, but "-r" followed by "0" fails at the "0". Without
    // arguments every() is true, so plain "date", which prints the time, is accepted.
    check: (args) => args.every((arg) => /^(?:\+|-[^-]|--.)/.test(arg)),
  },
};

/**
 * A map holds nothing but the entries above. Looking up a command called "constructor" or
 * "toString" in the plain object would find an inherited member instead of undefined, and that
 * would pass for a listed program.
 */
export const readOnlyPrograms: ReadonlyMap<string, OptionSpec> = new Map(Object.entries(programs));
