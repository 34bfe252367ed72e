import { TOOLS } from "../../core/tools/families.ts";

/** What a tool's record tells about how much it is needed. */
interface Known {
  name: string;
  does: string;
  essential?: true;
  decides?: true;
}

const OPERATES_WINDOW = /(^|_)ui(_|$)/;
const HALTS = /^(pause|cancel|stop)_/;

/**
 * What a chat needs most comes first; last comes what the user does as easily without an AI. Tools that stop something
 * are kept longer than those that start it, so a model can always stop what it can start.
 */
const NEEDS = ["core", "clients", "orders", "reads", "writes", "deletes", "decides", "window", "others"] as const;

function needOf(offered: string, known: ReadonlyMap<string, Known>): (typeof NEEDS)[number] {
  // A command-line AI offers its own tools by their names, and those of its servers as mcp__server__name.
  const name = offered.replace(/^mcp__.+?__/, "");
  const tool = known.get(name);
  if (!tool) return name === offered ? "clients" : "others";
  if (tool.essential) return "core";
  if (OPERATES_WINDOW.test(name)) return "window";
  if (tool.does === "previews" || tool.does === "sends" || HALTS.test(name)) return "orders";
  if (tool.does === "reads") return "reads";
  if (name.startsWith("delete_")) return "deletes";
  return tool.decides ? "decides" : "writes";
}

/** At most so many of the offered tools. The same offer always gives the same list, which services cache. */
export function mostNeeded<Offered extends { name: string }>(
  offered: Offered[],
  most: number,
  records: readonly Known[] = TOOLS,
): Offered[] {
  if (offered.length <= most) return offered;
  const known = new Map(records.map((tool) => [tool.name, tool]));
  const rank = ({ name }: Offered) => NEEDS.indexOf(needOf(name, known));
  return offered.toSorted((a, b) => rank(a) - rank(b)).slice(0, most);
}
