import { readdirSync, rmSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { build } from "./build.mjs";

const ROOMS = ["core", "desktop", "main", "shared", "shim", "window", "test"];

function benchFiles(only) {
  const files = ROOMS.flatMap((room) => readdirSync(room, { recursive: true }).map((name) => `${room}/${name}`))
    .map((file) => file.replaceAll("\\", "/"))
    .filter((file) => /\.bench\.tsx?$/.test(file));
  return files.filter((file) => only.length === 0 || only.some((word) => file.includes(word)));
}

/** Runs every *.bench.ts and prints one table: what, figure, bound. */
export async function bench(only) {
  await build();
  const { build: viteBuild } = await import("vite");
  const files = benchFiles(only);
  const input = Object.fromEntries(files.map((file) => [file.replace(/\.tsx?$/, "").replaceAll("/", "-"), file]));
  const outDir = "dist/bench";
  await viteBuild({
    configFile: false,
    logLevel: "warn",
    build: {
      ssr: true,
      target: "node20",
      outDir,
      emptyOutDir: true,
      minify: false,
      rollupOptions: { input, output: { entryFileNames: "[name].js" } },
    },
  });
  const rows = [];
  for (const name of Object.keys(input)) {
    const { benches } = await import(pathToFileURL(`${outDir}/${name}.js`).href);
    for (const { what, bound, run } of benches) {
      const { figure, ok } = await run();
      rows.push({ what, figure, bound, ok });
      console.error(`${ok ? "  " : "! "}${what}: ${figure}`);
    }
  }
  rmSync(outDir, { recursive: true, force: true });
  const width = (key) => Math.max(key.length, ...rows.map((row) => row[key].length));
  const [what, figure] = [width("what"), width("figure")];
  console.log(`\n  ${"what".padEnd(what)}  ${"figure".padEnd(figure)}  bound`);
  for (const row of rows)
    console.log(`${row.ok ? " " : "!"} ${row.what.padEnd(what)}  ${row.figure.padEnd(figure)}  ${row.bound}`);
  return rows.every((row) => row.ok) ? 0 : 1;
}
