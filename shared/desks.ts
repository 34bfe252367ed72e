/** What the AI team's board tells the window's frame; the board's own screen reads more. */
export interface TeamBoardData {
  account: string | null;
  cases: { id: number; status: string; [field: string]: unknown }[];
  [field: string]: unknown;
}

export interface TeamSessionLog {
  role: string;
  number: number;
  model: string;
  lines: { kind: "say" | "call" | "end"; text: string }[];
}

export interface WatchBoardData {
  account: string | null;
  watches: { id: number; name: string; enabled: boolean; [field: string]: unknown }[];
  [field: string]: unknown;
}
