import { ErrorText } from "../../base/widgets/error-text.tsx";

export interface Outcome {
  error?: string;
  note?: string;
}

/** Why a save failed, or else that it worked. */
export function SaveOutcome({ error, note }: Outcome) {
  if (error) return <ErrorText>{error}</ErrorText>;
  return (
    <p role="status" className={note ? undefined : "unseen"}>
      {note}
    </p>
  );
}
