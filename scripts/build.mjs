import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { inTurn } from "./turn.mjs";

const SOURCES = ["core", "desktop", "main", "shared", "shim", "sim", "window", "scripts", "package-lock.json"];
const STAMP = "dist/.built";

/** The Node programs: the desktop program, what outside AI clients start, and the demo's terminal and journal. */
const PROGRAMS = {
  main: "main/main.ts",
  shim: "shim/main.ts",
  sim: "sim/terminal/main.ts",
  "demo-notes": "main/demo-notes.ts",
};

/** Changes with every source file's name, size or time of change; tests don't count. */
function sourceStamp() {
  const hash = createHash("sha256");
  const visit = (path) => {
    const info = statSync(path, { throwIfNoEntry: false });
    if (!info) return;
    if (info.isDirectory()) {
      for (const name of readdirSync(path).sort()) visit(join(path, name));
    } else if (!/\.(test|bench)\.tsx?$/.test(path)) {
      hash.update(`${path} ${info.size} ${info.mtimeMs}\n`);
    }
  };
  for (const path of SOURCES) visit(path);
  return hash.digest("hex");
}

/** Whether dist/ holds what the sources say now. */
export const isBuilt = () => existsSync(STAMP) && readFileSync(STAMP, "utf8") === sourceStamp();

/** Builds everything into dist/ when a source changed since the last build. */
export async function build({ force = false } = {}) {
  if (force || !isBuilt()) await inTurn(async () => (force || !isBuilt()) && buildAll());
}

async function buildAll() {
  const stamp = sourceStamp();
  const started = performance.now();
  const { build: viteBuild } = await import("vite");
  const { default: react } = await import("@vitejs/plugin-react");

  rmSync(STAMP, { force: true });
  await viteBuild({
    configFile: false,
    logLevel: "warn",
    // Bundled packages load in two thirds of the time. Those that bring binaries stay outside the bundle.
    ssr: { noExternal: true, external: ["better-sqlite3", "@napi-rs/keyring", "@lydell/node-pty"] },
    build: {
      ssr: true,
      target: "node20",
      outDir: "dist",
      emptyOutDir: true,
      copyPublicDir: false,
      minify: false,
      sourcemap: true,
      rollupOptions: {
        input: PROGRAMS,
        output: {
          entryFileNames: "[name].js",
          chunkFileNames: "shared/[name]-[hash].js",
          // A trace needs only their lines, and the program reads all of this as it starts.
          sourcemapExcludeSources: true,
        },
      },
    },
  });
  await viteBuild({
    configFile: false,
    logLevel: "warn",
    root: "window",
    base: "/",
    plugins: [react()],
    // Outside strict mode, a chart script could climb from its own function to those of the worker that called it.
    worker: { rollupOptions: { output: { strict: true } } },
    build: { target: "chrome120", outDir: "../dist/window", emptyOutDir: true, chunkSizeWarningLimit: 4000 },
  });
  writeFileSync(STAMP, stamp);
  console.log(`Built in ${((performance.now() - started) / 1000).toFixed(1)} s`);
}
