/** Programs find no terminal: they write no colours, open no editor, and ask for no password. */
export function commandEnvironment(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { FORCE_COLOR, CLICOLOR_FORCE, ...others } = env;
  return {
    ...others,
    TERM: "dumb",
    NO_COLOR: "1",
    // An editor that changes nothing: git keeps the message that it proposes.
    GIT_EDITOR: "true",
    GIT_TERMINAL_PROMPT: "0",
    // Otherwise Python buffers its output until the end, and a command that is cut off seems silent.
    PYTHONUNBUFFERED: "1",
  };
}
