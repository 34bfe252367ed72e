import { SCREENS } from "../routes.ts";
import { type Answers, installApi } from "./fake-api.ts";

installApi(Object.values(import.meta.glob<Answers>("./answers/*.ts", { eager: true })));
Object.assign(SCREENS, { widgets: async () => (await import("./widgets.tsx")).WidgetsScreen });
