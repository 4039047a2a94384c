/**
 * How most operations answer: with the fields of their result, or with an error in the person's
 * language that can be shown as it stands.
 */
export type IpcResult<Fields = unknown> = ({ readonly ok: true } & Fields) | IpcFailure;

export interface IpcFailure {
  readonly ok: false;
  readonly error: string;
}
