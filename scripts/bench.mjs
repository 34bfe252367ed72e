/*
 * Turns the benchmark files into plain JavaScript with Vite, runs them one after another in child
 * processes and gathers the rows these send back. Progress goes to stderr as rows arrive; the
 * table waits until the end, since its column widths depend on all rows. The answer is an exit
 * code: 1 as soon as one row isn't ok.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { readdirSync, rmSync } from "node:fs";
import { build } from "./build.mjs";

const ROOMS = ["core", "desktop", "main", "shared", "shim", "window", "test"];

function benchFiles(only) {
  const files = ROOMS.flatMap((room) => readdirSync(room, { recursive: true }).map((name) => `${room}/${name}`))
    .map((file) => file.replaceAll("\\", "/"))
    .filter((file) => /\.bench\.tsx?$/.test(file));
  // With no words every file stays; otherwise one matching part of the path is enough, so "core/"
  // picks a whole room.
  return files.filter((file) => only.length === 0 || only.some((word) => file.includes(word)));
}

/** Runs every *.bench.ts and prints one table: what, figure, bound. */
export async function bench(only) {
  await build();
  const { build: viteBuild } = await import("vite");
  const files = benchFiles(only);
  // The key becomes the name of the built file: core/a/b.bench.ts gives core-a-b.bench, so it lies
  // directly in outDir as core-a-b.bench.js.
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
  const add = (row) => {
    rows.push(row);
    console.error(`${row.ok ? "  " : "! "}${row.what}: ${row.figure}`);
  };
  // A process for each file: none finds the modules, the globals or the garbage of another.
  for (const [name, file] of Object.entries(input)) {
    // A child killed by a signal closes with code null, which counts as failed below; rows that it
    // sent before stay in the table.
    const [code] = await once(fork("scripts/bench-file.mjs", [`${outDir}/${name}.js`]).on("message", add), "close");
    if (code !== 0) add({ what: file, figure: "failed", bound: "runs to its end", ok: false });
  }
  rmSync(outDir, { recursive: true, force: true });
  const width = (key) => Math.max(key.length, ...rows.map((row) => row[key].length));
  const [what, figure] = [width("what"), width("figure")];
  console.log(`\n  ${"what".padEnd(what)}  ${"figure".padEnd(figure)}  bound`);
  for (const row of rows)
    console.log(`${row.ok ? " " : "!"} ${row.what.padEnd(what)}  ${row.figure.padEnd(figure)}  ${row.bound}`);
  return rows.every((row) => row.ok) ? 0 : 1;
}
