export type SystemFacility = "notifications" | "tray" | "keepAwake" | "loginItem" | "globalShortcuts";

/** Which of the desktop's optional services are present. */
export type SystemFacilities = Readonly<Record<SystemFacility, boolean>>;
