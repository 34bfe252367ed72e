import { useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { useLayer } from "../base/widgets/layers.ts";
import { chatSettings } from "../settings/ai/chat-settings.ts";
import { ChatHistory } from "./history.tsx";
import { formatDollars } from "./labels.ts";
import { ChatModelField } from "./model-field.tsx";
import type { ChatSession } from "./session.ts";
import "./manage.css";

const limitText = (usd: number) => (usd > 0 ? formatDollars(usd) : t("tanpa batas"));

function Costs({ chat }: { chat: ChatSession }) {
  const conv = chat.state.usePart((state) => state.costConv);
  const today = chat.state.usePart((state) => state.costToday);
  const settings = chatSettings.use();
  return (
    <dl className="chat-costs">
      <dt>{t("Percakapan ini")}</dt>
      <dd>≈ {formatDollars(conv)}</dd>
      <dt>{t("Hari ini")}</dt>
      <dd>≈ {formatDollars(today)}</dd>
      <dt>{t("Batas harian")}</dt>
      <dd>{settings && limitText(settings.dailyLimitUsd)}</dd>
      <dt>{t("Batas bulanan")}</dt>
      <dd>{settings && limitText(settings.monthlyLimitUsd)}</dd>
    </dl>
  );
}

interface ChatManageViewProps {
  chat: ChatSession;
  /** Of the stored key. */
  last4: string | null;
  onClose(): void;
}

export function ChatManageView({ chat, last4, onClose }: ChatManageViewProps) {
  const { go } = useApp();
  const error = chat.state.usePart((state) => state.error);
  const view = useRef<HTMLDivElement>(null);
  useLayer("beside", view, onClose);
  const openSettings = () => {
    go("pengaturan/ai/ai-chat");
    onClose();
  };
  return (
    <div ref={view} className="chat-page chat-manage" {...AI_DENY}>
      <div className="chat-row">
        <h3>{t("Kelola AI Chat")}</h3>
        <Button small onClick={onClose}>
          {t("SELESAI")}
        </Button>
      </div>
      {error && <ErrorText>{error}</ErrorText>}
      <ChatHistory chat={chat} onChosen={onClose} />
      <section>
        <h4>{t("Model")}</h4>
        <ChatModelField chat={chat} id="chat-manage-model" />
        <p className="chat-hint">
          {t("Harga per satu juta token, masuk / keluar. Berlaku untuk pertanyaan berikutnya.")}
        </p>
      </section>
      <section>
        <h4>{t("Biaya")}</h4>
        <Costs chat={chat} />
      </section>
      <section>
        <h4>API key</h4>
        <p className="chat-hint">
          {last4 ? t("Tersimpan, berakhiran {last4}.", { last4 }) : t("Tersimpan.")}{" "}
          {t("Batas biaya, panjang riwayat yang dikirim, dan API key diatur di Pengaturan.")}
        </p>
        <Button small onClick={openSettings}>
          {t("Buka Pengaturan")}
        </Button>
      </section>
    </div>
  );
}
