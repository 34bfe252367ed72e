import { randomInt } from "node:crypto";
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { freshFolder } from "../fresh-folder.ts";

/** A port that nobody has, below those that the system gives to whoever asks for any. */
export async function freePort(): Promise<number> {
  for (;;) {
    const port = randomInt(10_000, 32_000);
    const server = createServer().listen(port, "127.0.0.1");
    const free = await once(server, "listening").then(
      () => true,
      () => false,
    );
    server.close();
    if (free) return port;
  }
}

/** A data folder for one test's programs, whose terminals are to come to `port`. */
export async function freshData(settings: object = {}): Promise<{ dataDir: string; port: number }> {
  const dataDir = freshFolder();
  const port = await freePort();
  writeFileSync(join(dataDir, "settings.json"), JSON.stringify({ bridgePort: port, language: "id", ...settings }));
  return { dataDir, port };
}
