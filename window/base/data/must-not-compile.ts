// Never runs. The type check fails as soon as one of these mistakes is no error any more.
import { callTool } from "./call-tool.ts";
import { useTool } from "./use-tool.ts";

export const node = () => [
  // @ts-expect-error the window has no Node
  process,
  // @ts-expect-error the window has no Node
  Buffer,
  // @ts-expect-error the window has no Node
  // biome-ignore lint/style/noRestrictedImports: the compiler must refuse it too
  import("node:fs"),
];

export const useMistakes = () => [
  // @ts-expect-error no such tool
  callTool("get_position"),
  // @ts-expect-error no such argument
  callTool("preview_order", { symbol: "XAUUSD", side: "BUY", stop_loss: 2300 }),
  // @ts-expect-error an argument of the wrong kind
  callTool("preview_order", { symbol: "XAUUSD", side: "buy" }),
  // @ts-expect-error its arguments are needed
  callTool("confirm_trade"),
  // @ts-expect-error its arguments are needed
  useTool("get_candles", undefined, 0),
  // @ts-expect-error no such field
  useTool("get_positions", undefined, 0).data?.positions[0].lots,
  // @ts-expect-error what sends is never polled
  useTool("close_all_now", {}, 1000),
];
