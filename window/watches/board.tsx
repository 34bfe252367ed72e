/*
 * Draws the watch board of the active account: messages on top, then the quota notice, the two
 * columns, and the editor or brief when one is open. WatchBoard decides whether there is a board
 * to show and hands it to AccountBoard, which builds the commands. Those commands hold the view
 * state that the columns and dialogs read, and after a command has run they call `refresh`, so
 * changes come back as a new board.
 */
import { useMemo } from "react";
import type { WatchBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useNow } from "../base/clocks.ts";
import { callTool } from "../base/data/call-tool.ts";
import { localClock } from "../base/format.ts";
import { AI_ALLOW, AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { requireWatchPin } from "../pin/state.ts";
import { useSlip } from "../slip/open-slip.ts";
import { boardCommands } from "./commands.ts";
import { WatchEditor } from "./editor/editor.tsx";
import { FindingsColumn } from "./findings-column.tsx";
import { useWatchBoard } from "./use-watch-board.ts";
import { WatchesColumn } from "./watches-column.tsx";
import "./board.css";

/** The active account's watches, what they found, and every command over both. */
export function WatchBoard() {
  const { accounts } = useApp();
  const { data, error, refresh } = useWatchBoard();
  // Data wins over an error: a failed read replaces the screen only when there is no board yet.
  // Otherwise the old board stays and the error is shown above it.
  if (!data) return error ? <ErrorText>{error}</ErrorText> : null;
  // Without any accounts at all there is nothing to choose from, so the board itself is drawn
  // then.
  if (data.account === null && accounts.length > 0) {
    return <EmptyLine>{t("Belum ada akun aktif. Order dan layar mengikuti akun yang dipilih.")}</EmptyLine>;
  }
  // Made anew for each account: a question opened for one must not be answered for another.
  return <AccountBoard key={data.account} board={data} readError={error} refresh={refresh} />;
}

interface AccountBoardProps {
  board: WatchBoardData;
  readError: string | undefined;
  refresh(): void;
}

function AccountBoard({ board, readError, refresh }: AccountBoardProps) {
  const account = board.account ?? undefined;
  const openSlip = useSlip();
  // The commands own the store behind `view`, so a new set starts with an empty view. Were
  // `openSlip` or `refresh` a new function on each render, an open editor, a question or a message
  // would be lost each time.
  const commands = useMemo(
    () => boardCommands({ account, call: callTool, api: windowApi, openSlip, mayTrade: requireWatchPin, refresh }),
    [account, openSlip, refresh],
  );
  const view = commands.view.use();
  const column = { board, view, commands, now: useNow(60_000) };
  // A command's error hides that of the read. The next command clears its own at the start, and
  // the read's shows again if it still holds.
  const error = view.error ?? readError;
  // `show` merges its argument into the view, so a key must be given as undefined to be cleared.
  const closeEditor = () => commands.show({ editor: undefined });
  return (
    <div className="watch-board">
      {(error || view.note) && (
        <div className="watch-messages">
          {error && <ErrorText>{error}</ErrorText>}
          {view.note && <p role="status">{view.note}</p>}
        </div>
      )}
      {board.quota && <QuotaNote quota={board.quota} onLift={commands.liftQuota} />}
      <div className="watch-columns">
        <FindingsColumn {...column} />
        <WatchesColumn {...column} />
      </div>
      {view.editor && (
        <div {...AI_DENY}>
          <WatchEditor
            initial={view.editor === "new" ? undefined : view.editor}
            board={board}
            onLimit={refresh}
            onClose={closeEditor}
            onSaved={() => {
              closeEditor();
              // The editor saves without the board's commands, which would have read the board
              // again by themselves.
              refresh();
            }}
          />
        </div>
      )}
      {view.brief && <BriefDialog {...view.brief} onClose={() => commands.show({ brief: undefined })} />}
    </div>
  );
}

/**
 * Both times come from the board. Lifting runs as a command, so a failure appears among the
 * messages above and the board is read again, which removes this note once the quota is gone from
 * it.
 */
function QuotaNote({ quota, onLift }: { quota: NonNullable<WatchBoardData["quota"]>; onLift(): void }) {
  return (
    <div className="watch-quota" role="status">
      <div>
        <b>{t("Batas pemakaian AI tercapai pukul {time}", { time: localClock(quota.since) })}</b>
        <p>
          {t(
            "Pantauan berhenti memanggil AI dan mencoba lagi pukul {time}. Order dan posisi yang sudah ada tetap memakai stop loss dan take profit-nya; order bersyarat dan alert tetap berjalan karena tidak memakai AI.",
            { time: localClock(quota.until) },
          )}
        </p>
      </div>
      <Button onClick={onLift} {...AI_DENY}>
        {t("Coba sekarang")}
      </Button>
    </div>
  );
}

/**
 * Has no loading state: `openBrief` puts name and text in the view only after the answer has come,
 * and a failed answer becomes the board's error instead.
 */
function BriefDialog({ name, text, onClose }: { name: string; text: string; onClose(): void }) {
  const asShown = useAsShown();
  return (
    <Dialog
      className="watch-brief"
      title={t("Brief untuk AI: {name}", { name: asShown(name) })}
      light
      closeButton
      onClose={onClose}
      ai={AI_ALLOW}
    >
      <p className="muted">
        {t(
          "Teks persis yang diterima AI bila putaran dimulai sekarang. Aplikasi menulisnya dalam bahasa Inggris; kata-kata Anda disalin apa adanya.",
        )}
      </p>
      <pre className="copyable">{asShown(text)}</pre>
    </Dialog>
  );
}
