/*
 * Puts together the share dialog: the preview, the controls and the buttons that copy, save or
 * share. useShare is called once here, and its result goes to each part, so the buttons hand out
 * the same card and pages that the preview shows. The buttons run their work through `act`, which
 * lets one line of text tell how it went.
 */
import { type MouseEvent, useState } from "react";
import type { ShareImagesRequest } from "../../../shared/files.ts";
import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { isMac } from "../../base/platform.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { tooLong } from "../../base/widgets/limited-text.tsx";
import type { ShareCard } from "../card/model.ts";
import { SHARE_SIZES } from "../card/style.ts";
import { MAX_TITLE, type ShareChoices } from "./choices.ts";
import { ContentControls, FiguresSwitch, LookControls, TitleField } from "./controls.tsx";
import { shareCardImages } from "./output.ts";
import { SharePreview } from "./preview.tsx";
import { shareCardText } from "./text.ts";
import { type Share, type ShareStart, useShare } from "./use-share.ts";
import "./dialog.css";

/** Makes of one release, or of a list, a text or pictures to post in a chat group. */
export function CalendarShareDialog({ onClose, ...opened }: ShareStart & { onClose(): void }) {
  const share = useShare(opened);
  // The filters and the switch for figures are for lists alone: oneCard reads only the title and
  // the moment from the choices.
  const list = opened.start === "list";
  return (
    <Dialog
      className="calendar-share"
      title={t(list ? "Bagikan kalender" : "Bagikan rilis")}
      light
      closeButton
      onClose={onClose}
      actions={<ShareActions share={share} />}
      ai={aiAllow("export")}
    >
      <SharePreview share={share} />
      <div className="calendar-share-controls">
        {list && <ContentControls share={share} />}
        <LookControls share={share} />
        <TitleField share={share} />
        {list && <FiguresSwitch share={share} />}
      </div>
    </Dialog>
  );
}

function ShareActions({ share: { choices, made, pages, page } }: { share: Share }) {
  // A note is about one card: "copied" must not stay under another.
  const [note, setNote] = useState<{ text: string | undefined; about: ShareChoices }>();
  const [busy, setBusy] = useState(false);
  // Holds for a count of 0 and also while `made` is undefined, so a picked list that is still
  // loading asks for ticks too.
  const nothingTicked = choices.content === "pick" && !made?.count && t("Centang rilis yang mau dibagikan.");
  const problem = nothingTicked || tooLong(choices.title, MAX_TITLE);

  // A rejected `work` becomes the text of the note, so the line that ends `busy` is still reached
  // and the buttons work again after a failure.
  async function act(work: () => Promise<string | undefined>): Promise<void> {
    setBusy(true);
    setNote(undefined);
    // `choices` is the object from the render in which the button was clicked, and `choose` makes
    // a new one for each change. If the user changes something while the work runs, the note is
    // about the older object and isn't shown.
    setNote({ text: await work().catch((error) => failed(error).error), about: choices });
    setBusy(false);
  }

  const copyText = (card: ShareCard) =>
    act(async () => {
      await windowApi.copyText(shareCardText(card));
      return t("Teks disalin. Tempel di chat atau grup.");
    });

  /** Not `disabled` while busy, which would throw the keyboard's focus out. */
  const pictures = (mode: ShareImagesRequest["mode"]) => ({
    disabled: !page || problem !== undefined,
    "aria-disabled": busy || undefined,
    onClick(event: MouseEvent) {
      // `busy` sets only aria-disabled, which doesn't stop a click, so a second one has to be
      // turned away here.
      if (!page || !made || busy) return;
      // Read before the work starts, because currentTarget is set only while the event is being
      // handled.
      const { left, bottom } = event.currentTarget.getBoundingClientRect();
      // A point 4 pixels under the button's lower left corner: left 100.4 and bottom 640.2 give
      // 100 and 644.
      const at = mode === "share" ? { x: Math.round(left), y: Math.round(bottom + 4) } : undefined;
      void act(() => shareCardImages({ mode, name: made.name, at }, pages, page, choices));
    },
  });

  const { width: w, height: h } = SHARE_SIZES[choices.size];
  const hint = problem ?? t("Gambar {w} x {h} px, PNG. Tidak ada yang dikirim ke server ZUV.", { w, h });
  const told = note?.about === choices ? note.text : undefined;
  return (
    <>
      <p role="status" className={told ? "copyable" : "calendar-caption"}>
        {told ?? hint}
      </p>
      <Button disabled={!made || problem !== undefined} onClick={() => made && !busy && copyText(made.card)}>
        {t("Salin teks")}
      </Button>
      <Button {...pictures("save")}>{t("Simpan")}</Button>
      <Button kind={isMac() ? "plain" : "main"} {...pictures("copy")}>
        {t("Salin gambar")}
      </Button>
      {isMac() && (
        <Button kind="main" {...pictures("share")}>
          {t("Bagikan…")}
        </Button>
      )}
    </>
  );
}
