import { join } from "node:path";
import { deskLaunch } from "../ai-clients/claude-cli.ts";
import type { Shell } from "../shell.ts";
import { DeskSessions } from "./sessions.ts";
import { StartQueue } from "./start-queue.ts";

/** One for both desks: they share the process that a start holds up. */
const starts = new StartQueue();

/** The sessions of a desk, joined to the program. */
export function deskSessions({ app, seats, shim, switches, services, log }: Shell, desk: "team" | "watch") {
  return new DeskSessions({
    dir: join(app.userData, desk),
    tokens: seats,
    shim,
    launch: deskLaunch(switches, desk),
    starts,
    provider: () => services.providers?.customProvider(),
    log: (...words) => log(`${desk}:`, ...words),
  });
}
