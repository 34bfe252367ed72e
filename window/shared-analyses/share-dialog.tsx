/*
 * Shares a captured chart in two steps within one dialog. The form collects levels and texts, has
 * readShareForm check them on every render, and creates the post, after setting the author's name
 * if there is none yet. The created post then replaces the form with a view of its link. The
 * picture is never sent from here: save, copy and create all leave it to the main process.
 */
import { useCallback, useState } from "react";
import type { AnalysisAuthor, ChartShot, SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import type { IpcResult } from "../../shared/result.ts";
import { windowApi } from "../base/api.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { StatusLine } from "./parts.tsx";
import { copyLink, dataOf, errorOf, type Said, saidOf, useAnswer } from "./service.ts";
import { ShareInputs } from "./share-fields.tsx";
import { EMPTY_FIELDS, pairKey, readShareForm, type SharedChart } from "./share-form.ts";
import "./share-dialog.css";

interface ShareProps {
  account: string;
  chart: SharedChart;
  /** The picture itself stays in the main process, which adds it to the post. */
  capture: IpcResult<ChartShot>;
  onClose(): void;
  onOpenInList(id: string): void;
}

/**
 * Saves or copies the picture and keeps the message about it. `setSaid` is handed out as well, so
 * that other actions can use the same status line.
 */
function usePictureActions({ symbol, timeframe }: SharedChart) {
  const [said, setSaid] = useState<Said>();
  async function keep(mode: "save" | "copy"): Promise<void> {
    // Gives names such as "XAUUSD-H1-2024-06-11"; the date is the one in UTC.
    const name = `${pairKey(symbol)}-${timeframe}-${new Date().toISOString().slice(0, 10)}`;
    const answer = await windowApi.analysisImage(mode, name);
    // The call went well but nothing was kept, so there is neither success nor an error to tell.
    if (answer.ok && !answer.data?.saved) return;
    setSaid(saidOf(answer, mode === "copy" ? t("Gambar disalin. Tempel di chat atau grup.") : t("Gambar disimpan.")));
  }
  return { said, setSaid, save: () => void keep("save"), copy: () => void keep("copy") };
}

function Preview({ capture, chart }: Pick<ShareProps, "capture" | "chart">) {
  if (!capture.ok) return <ErrorText>{capture.error}</ErrorText>;
  const alt = t("Gambar chart {pair} {tf} yang akan dibagikan", { pair: pairKey(chart.symbol), tf: chart.timeframe });
  return <img className="share-preview" src={capture.data?.preview} alt={alt} />;
}

function ShareForm({
  account,
  chart,
  capture,
  onClose,
  onPosted,
}: ShareProps & { onPosted(post?: SharedAnalysis): void }) {
  const me = useAnswer(useCallback(() => windowApi.analysisMe(account), [account]));
  // Holds the author as answered after naming. `me` is asked only once per account and would still
  // have the empty name.
  const [renamed, setRenamed] = useState<AnalysisAuthor>();
  // Starts as the very EMPTY_FIELDS object, which the dialog compares by identity below. The first
  // change makes a new object, so even text typed and erased again counts as typed.
  const [fields, setFields] = useState(EMPTY_FIELDS);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const picture = usePictureActions(chart);

  const author = renamed ?? dataOf(me);
  // False until the author is known, so the name field doesn't flash up for someone who already
  // has one.
  const nameNeeded = author !== undefined && !author.name;
  const { request, levelProblem, titleValid, rr } = readShareForm(fields, chart);
  // Spaces around the name don't count: " A " has one character and is too short.
  const named = !nameNeeded || fields.name.trim().length >= 2;
  // Only a known 0 blocks sharing. While the author is still being read, or couldn't be,
  // `leftToday` is undefined and the button stays usable.
  const ready = capture.ok && !busy && titleValid && !levelProblem && named && author?.leftToday !== 0;

  async function post(): Promise<IpcResult<SharedAnalysis>> {
    if (nameNeeded) {
      // The name goes first, and a refusal ends here before anything is posted.
      const answer = await windowApi.analysisSetName(account, fields.name);
      if (!answer.ok) return answer;
      // Remembered even if the creation then fails, so another try goes straight to the post.
      setRenamed(answer.data);
    }
    return windowApi.analysisCreate(account, request);
  }
  async function share(): Promise<void> {
    setError(undefined);
    setBusy(true);
    // Busy makes `ready` false, which stops a second submit while the first is under way.
    // `finally` lifts it even when a call throws, or the form would stay locked.
    const answer = await post().finally(() => setBusy(false));
    if (answer.ok) onPosted(answer.data);
    else setError(answer.error);
  }

  const actions = (
    <>
      <div className="analysis-status">
        {error && <ErrorText>{error}</ErrorText>}
        <p className="field-note">
          {author && t("Sisa hari ini: {n} dari {max}. ", { n: author.leftToday, max: author.perDay })}
          {t("Bukan saran keuangan.")}
        </p>
      </div>
      <Button onClick={onClose}>{t("Batal")}</Button>
      <Button kind="main" type="submit" disabled={!ready}>
        {busy ? t("Membagikan…") : t("Bagikan")}
      </Button>
    </>
  );
  return (
    <Dialog
      className="share-analysis"
      title={t("Bagikan analisa")}
      // A press beside the dialog closes it only when nothing typed would be lost.
      light={fields === EMPTY_FIELDS}
      closeButton
      {...{ onClose, actions }}
      onSubmit={() => ready && void share()}
    >
      <div className="share-column">
        <Preview {...{ capture, chart }} />
        <p className="field-note">
          {t(
            "Gambar diambil dari chart seperti yang tampil sekarang, tanpa posisi dan order Anda. Nomor akun dan saldo juga tidak ikut. Atur dulu chart, lalu buka lagi lembar ini bila perlu.",
          )}
        </p>
        <div className="share-row">
          <Button disabled={!capture.ok} onClick={picture.save}>
            {t("Simpan gambar")}
          </Button>
          <Button disabled={!capture.ok} onClick={picture.copy}>
            {t("Salin gambar")}
          </Button>
        </div>
        <StatusLine said={picture.said} />
      </div>
      <div className="share-column">
        {errorOf(me) && errorOf(me) !== error && <ErrorText>{errorOf(me)}</ErrorText>}
        <ShareInputs
          {...{ fields, chart, nameNeeded, levelProblem, rr }}
          change={(changed) => setFields({ ...fields, ...changed })}
        />
      </div>
    </Dialog>
  );
}

/**
 * The link and the picture report to one status line, where the later message replaces the
 * earlier.
 */
function Shared({ post, chart, capture, onClose, onOpenInList }: ShareProps & { post: SharedAnalysis }) {
  const { said, setSaid, copy } = usePictureActions(chart);
  const openInList = () => {
    // Hands over the id before closing, while the dialog is still there.
    onOpenInList(post.id);
    onClose();
  };
  const actions = (
    <>
      <Button onClick={() => void windowApi.analysisOpen(post.url)}>{t("Buka di browser")}</Button>
      <Button onClick={copy}>{t("Salin gambar")}</Button>
      <Button onClick={openInList}>{t("Lihat di Analisa")}</Button>
      <Button kind="main" onClick={onClose}>
        {t("Selesai")}
      </Button>
    </>
  );
  return (
    <Dialog className="share-done" title={t("Analisa dibagikan")} light closeButton {...{ onClose, actions }}>
      <Preview {...{ capture, chart }} />
      <p>
        {post.visibility === "PUBLIC"
          ? t("Tampil di halaman Analisa untuk semua pengguna ZUV, dan bisa dibuka siapa pun lewat link ini.")
          : t("Tidak tampil di daftar. Hanya yang punya link ini yang bisa membukanya.")}
      </p>
      <div className="share-row">
        <input readOnly aria-label={t("Link analisa")} value={post.url} onFocus={({ target }) => target.select()} />
        <Button data-autofocus onClick={() => void copyLink(post.url).then(setSaid)}>
          {t("Salin link")}
        </Button>
      </div>
      <StatusLine said={said} />
    </Dialog>
  );
}

/** Posts a picture of the chart with its levels; after that, it shows the post's link. */
export function ShareAnalysisDialog(props: ShareProps) {
  // The post alone decides which step shows. Nothing sets it back, so the next share needs a newly
  // mounted dialog.
  const [post, setPost] = useState<SharedAnalysis>();
  return post ? <Shared {...props} post={post} /> : <ShareForm {...props} onPosted={setPost} />;
}
