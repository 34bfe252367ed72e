import "./status-chip.css";

export interface Status {
  /** "unsure": nobody knows how it ended. */
  tone: "waiting" | "good" | "bad" | "unsure" | "off";
  text: string;
}

/** Where something that works by itself stands, in a word or two. */
export const StatusChip = ({ tone, text }: Status) => (
  <span className="status-chip" data-tone={tone}>
    {text}
  </span>
);
