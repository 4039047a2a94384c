export interface AboutInfo {
  readonly version: string;
  /** Of the desktop shell, its web engine and its script runtime. */
  readonly shellVersion: string;
  readonly engineVersion: string;
  readonly runtimeVersion: string;
  readonly platform: string;
  readonly arch: string;
  readonly osRelease: string;
  /** Folders. */
  readonly userData: string;
  readonly logs: string;
  readonly packaged: boolean;
}
