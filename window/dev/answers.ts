import { type Answers, installApi } from "./fake-api.ts";

installApi(Object.values(import.meta.glob<Answers>("./answers/*.ts", { eager: true })));
