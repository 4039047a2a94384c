import { expect, test } from "vitest";
import { remoteProjectPath, validateSshConnection } from "./ssh.ts";

const valid = { name: "Build server", host: "build.example.org" };

test.each([
  [{}, null],
  [{ user: "me", port: 22, identityFile: "~/my keys/id" }, null],
  [{ user: "", port: null, identityFile: "" }, null],
  [{ name: " " }, "name"],
  [{ name: "n".repeat(61) }, "name"],
  [{ host: " " }, "host"],
  [{ host: "-oProxyCommand=x" }, "host"],
  [{ host: "a;b" }, "host"],
  [{ host: undefined }, "host"],
  [{ user: "a@b" }, "user"],
  [{ user: 5 }, "user"],
  [{ port: 0 }, "port"],
  [{ port: "22" }, "port"],
  [{ port: 65_536 }, "port"],
  [{ identityFile: "-i" }, "identityFile"],
  [{ identityFile: "a\0b" }, "identityFile"],
])("a connection with %j has the wrong field %s", (fields, expected) => {
  expect(validateSshConnection({ ...valid, ...fields })).toBe(expected);
});

test("a remote folder's project path always has a slash after the connection", () => {
  expect(remoteProjectPath("1a2b3c4d", "src")).toBe("ssh://1a2b3c4d/src");
  expect(remoteProjectPath("1a2b3c4d", "/srv/app")).toBe("ssh://1a2b3c4d/srv/app");
});
