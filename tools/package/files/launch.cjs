// Starts the version that the file "current" names. An update adds a folder and then rewrites that file.
const { readFileSync } = require("node:fs");
const { join } = require("node:path");

const version = readFileSync(join(__dirname, "current"), "utf8").trim();
require(join(__dirname, "versions", version, "main/main.cjs"));
