// Loaded before a reference server, which would listen on every interface. Reports the port to the parent.
import { Server } from "node:net";

const { listen } = Server.prototype;
Object.assign(Server.prototype, {
  /** @this {Server} @param {string} port */
  listen(port) {
    this.once("listening", () => process.send?.(this.address()));
    return listen.call(this, { port: Number(port), host: "127.0.0.1" });
  },
});
process.on("disconnect", () => process.exit());
