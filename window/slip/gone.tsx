import { because, toUser } from "../../shared/refusals/refusals.ts";
import { useTool } from "../base/data/use-tool.ts";
import type { SlipPreview } from "./preview.ts";

interface SlipGoneProps {
  preview: SlipPreview;
  account: string | undefined;
}

/** Says that the position which a yes would close or change isn't open any more. */
export function SlipGone({ preview, account }: SlipGoneProps) {
  const { action, ticket = 0 } = preview.about;
  const isMeant = ticket > 0 && (action === "close" || action === "modify");
  const { data, stale } = useTool("get_positions", { account }, 1000, isMeant);
  // With a note, the list is only what was last known.
  const isRead = isMeant && data !== undefined && !stale && !data.note;
  if (!isRead || data.positions.some((position) => position.ticket === ticket)) return null;
  return (
    <p className="slip-caution" role="status">
      {toUser(because("position_gone", { ticket }))}
    </p>
  );
}
