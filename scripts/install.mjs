import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Installs the locked packages when the lock, Node's major version or the platform changed since the last time. */
export function installPackages(root) {
  const stampFile = join(root, "node_modules", ".installed");
  const lock = readFileSync(join(root, "package-lock.json"));
  const major = process.versions.node.split(".")[0];
  const stamp = createHash("sha256").update(lock).update(`${major} ${process.platform} ${process.arch}`).digest("hex");
  if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === stamp) return;

  console.log("Installing packages …");
  // On Windows npm is a script, which only a shell starts; and Node wants a shell's command in one piece.
  const options = { cwd: root, stdio: ["ignore", "inherit", "inherit"], shell: true };
  const done = spawnSync("npm ci --no-audit --no-fund", options);
  if (done.status !== 0) throw new Error("The packages could not be installed; what npm says above tells why.");
  writeFileSync(stampFile, stamp);
}
