import { StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import type { AboutInfo } from "../shared/system/about.ts";
import "./base/theme.css";
import { LocaleProvider } from "./base/locale.tsx";

function Start() {
  const [about, setAbout] = useState<AboutInfo>();
  useEffect(() => {
    void window.orvane.aboutInfo().then(setAbout);
  }, []);
  return <main>{about && `Tavrino ${about.version}`}</main>;
}

const root = document.getElementById("root");
if (!root) throw new Error("The page has no place for the interface.");
createRoot(root).render(
  <StrictMode>
    <LocaleProvider>
      <Start />
    </LocaleProvider>
  </StrictMode>,
);
