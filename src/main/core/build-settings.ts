import { version } from "../../../package.json";

/* What is fixed when the application is built; nobody can change it afterwards. */

export const applicationName = "Tavrino";
export const applicationVersion = version;
export const isPackaged: boolean = import.meta.env.PACKAGED;

/** Where people without settings connect to. */
export const defaultGatewayUrl = "https://gateway.tavrino.example";
