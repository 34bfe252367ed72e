import type { ComponentType } from "react";
import { type LoadView, SCREENS } from "../base/routes.ts";
// biome-ignore lint/style/noRestrictedImports: the pages of window/dev are added to the real screens
import "../app/screens.ts";
import { type Answers, installApi } from "./fake-api.ts";

installApi(Object.values(import.meta.glob<Answers>("./answers/*.ts", { eager: true })));

// Every slip-screen.tsx or slip.tsx beside this file is the route "slip", and shows its export whose name ends in Screen.
for (const [file, read] of Object.entries(import.meta.glob<Record<string, ComponentType>>("./*.tsx"))) {
  const load: LoadView = async () => {
    const found = Object.entries(await read()).find(([name]) => name.endsWith("Screen"));
    if (!found) throw new Error(`${file} exports no screen`);
    return found[1];
  };
  Object.assign(SCREENS, { [file.replace(/^\.\/|(-screen)?\.tsx$/g, "")]: { load } });
}
