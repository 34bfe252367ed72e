import { readFileSync } from "node:fs";
import { createServer } from "node:https";
import { fileURLToPath } from "node:url";
import { answer, SimulatedService } from "./http-server.ts";

/**
 * A certificate for the loopback address, made for these tests and trusted by nobody: start a program with
 * NODE_EXTRA_CA_CERTS set to it.
 */
export const CERTIFICATE = fileURLToPath(new URL("./localhost.pem", import.meta.url));

interface Release {
  version: unknown;
  date?: unknown;
  notes?: unknown;
  minEa?: unknown;
  files?: unknown;
}

/** Serves latest.json over https, under any folder. */
export class SimulatedReleaseFeed extends SimulatedService {
  release: Release;
  /** An HTTP status in place of the feed. */
  status = 200;
  /** Where every request is sent on to. */
  redirect: string | undefined;

  constructor(release: Release) {
    const pem = readFileSync(CERTIFICATE);
    super(
      ({ path }, response) => {
        if (this.redirect) response.writeHead(302, { location: this.redirect }).end();
        else if (this.status !== 200 || !path.endsWith(".json"))
          answer(response, this.status === 200 ? 404 : this.status, {});
        else answer(response, 200, this.release);
      },
      (listener) => createServer({ key: pem, cert: pem }, listener),
      "https",
    );
    this.release = release;
  }
}
