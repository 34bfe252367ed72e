import { expect, test } from "vitest";
import { ordersNote } from "./prepared.ts";

const stays = (ticket: number, reason = "not_profit") => ({ ticket, reason });

test.each([
  [{ sent: [{ ticket: 1 }, { ticket: 2 }], skipped: [] }, "terkirim ke broker"],
  [
    { sent: [{ ticket: 1 }], skipped: [stays(2)] },
    "terkirim ke broker, 1 dari 2 berhasil, posisi #2 tidak ditutup karena tidak untung",
  ],
  [
    { sent: [], skipped: [stays(1), stays(2, "gone")] },
    "tidak terkirim, 0 dari 2 berhasil, posisi #1 tidak ditutup karena tidak untung, posisi #2 sudah tertutup sebelumnya",
  ],
])("of positions that were to close together, the model reads which stay open: %j", (result, told) => {
  const outcome = { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result } } as const;
  const step = { kind: "tool", id: "a", name: "preview_close_positions", input: {}, status: "ok" } as const;
  expect(ordersNote([{ ...step, preview: "CLOSE 2 positions", token: "t", outcome }])).toContain(
    `"CLOSE 2 positions" ${told}.`,
  );
});
