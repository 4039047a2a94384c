/** The unit tests here run browsers, desktop programs or servers. */
const foldersWithPrograms = [
  "src/desktop",
  "src/main/computer",
  "src/main/engine/attachments",
  "src/main/engine/remote",
  "src/main/workspace/ssh",
];

/**
 * What the tests need that "npm test -- ARGS" runs: the built application, or outside programs. Only paths in
 * "src" and "tools" choose unit tests alone.
 *
 * @param {readonly string[]} args
 */
export function chosenTests(args) {
  const paths = args.filter((arg) => /^(?:src|tools|tests)(?:\/|$)/.test(arg));
  const useApplication = paths.length === 0 || paths.some((path) => path.startsWith("tests"));
  const usePrograms =
    useApplication ||
    paths.some((path) =>
      foldersWithPrograms.some((folder) => isInside(path, folder) || isInside(folder, path)),
    );
  return { useApplication, usePrograms };
}

const isInside = (/** @type {string} */ path, /** @type {string} */ folder) =>
  `${path}/`.startsWith(`${folder.replace(/\/$/, "")}/`);
