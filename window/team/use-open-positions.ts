import { useRef } from "react";
import { useTool } from "../base/data/use-tool.ts";
import type { ShownCase } from "./cases.ts";

/**
 * The account's open positions, once a position of the case has been among them. A list without one may be older than the
 * entry, so it doesn't tell that the case's positions have closed.
 */
export function useOpenPositions({ id, status, execution }: Pick<ShownCase, "id" | "status" | "execution">) {
  const open = useTool("get_positions", undefined, 2000, status === "active").data?.positions;
  const listed = useRef<number>(undefined);
  if (open?.some(({ ticket }) => execution?.tickets.includes(ticket))) listed.current = id;
  return listed.current === id ? open : undefined;
}
