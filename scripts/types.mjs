import { rmSync } from "node:fs";
import { check } from "./check.mjs";

const tsc = (project) => check(`types of ${project}`, ["node_modules/typescript/bin/tsc", "-p", project]);

/** The window is checked without Node's types, so it knows the tools only by their declarations, written here. */
async function windowTypes() {
  rmSync(".types", { recursive: true, force: true });
  return (await tsc("tsconfig.tools.json")) && tsc("window/tsconfig.json");
}

/** Answers whether the types of every room hold. */
export async function types() {
  const others = ["tsconfig.json", "tsconfig.pure.json", "window/tsconfig.test.json"];
  return !(await Promise.all([windowTypes(), ...others.map(tsc)])).includes(false);
}
