import { memo } from "react";
import type { ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { putBackText } from "../../shared/undo-parts.ts";
import { accountName } from "../account/account.ts";
import { useAsShown, useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useNameByKey, useNameElsewhere } from "../account/name-elsewhere.ts";
import { useApp } from "../base/app-context.ts";
import { problemText } from "../base/errors.ts";
import { digitsOf } from "../base/price-digits.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Markdown } from "../base/widgets/markdown.tsx";
import { useIsUnanswered, useSlipAside } from "../slip/open-slip.ts";
import { orderLine } from "../slip/order-line.ts";
import { outcomeLine } from "../slip/outcome.tsx";
import { toolStepLabel } from "./labels.ts";
import type { ChatSession } from "./session.ts";
import { withoutThinking } from "./transcript.ts";

/** Its look tells how a step stands; the words beside it say the same. */
export const StepMark = ({ status }: Pick<ToolStep, "status">) => (
  <span className="chat-mark" data-status={status}>
    {status !== "running" && <Icon name={status === "ok" ? "t-ok" : "t-no"} size={14} />}
  </span>
);

/** What a step was about. Of several accounts it names the one, whichever the AI says it is. */
function Detail({ detail, account }: Pick<ToolStep, "detail" | "account">) {
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  const asShown = useAsShown();
  const of = accounts.length > 1 && accounts.find(({ key }) => key === account);
  return (
    <>
      {of && ` (${accountName(of, hidden)})`}: {asShown(detail ?? "")}
    </>
  );
}

/** As its slip says it, with the ticket that the slip has in its head. */
function previewLine(order: string): string {
  const ticket = /\((?:ticket|order) (\d+)\)$/.exec(order)?.[1];
  const line = orderLine({ order });
  return ticket && !line.includes(ticket) ? `${line} #${ticket}` : line;
}

function Step({ step, chat, askedOn }: { step: ToolStep; chat: ChatSession; askedOn?: string }) {
  const { name, input, status, error, why, detail, file, preview, deed, account, token, outcome, answers = [] } = step;
  const [elsewhere, nameOf] = [useNameElsewhere(), useNameByKey()];
  // Below a question that stands under another account's name, it would be taken for that one's.
  const whose = elsewhere(account) ?? (elsewhere(askedOn) && account && nameOf(account));
  const showSlip = useSlipAside(token);
  const asShown = useAsShown();
  const isUnanswered = useIsUnanswered(token);
  return (
    <div className="chat-step">
      <StepMark status={status} />
      <div>
        <p>
          {asShown(toolStepLabel(name, input))}
          {detail && !preview && <Detail detail={detail} account={account} />}
          {status === "running" && "…"}
        </p>
        {status === "error" && error && (
          <p className="chat-step-error">
            {whose && `${t("Akun {label}", { label: whose })}: `}
            {problemText({ error, why })}
          </p>
        )}
        {answers.map((answer, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are written once and never change their order
          <p key={at}>{asShown(outcomeLine(answer, undefined, true))}</p>
        ))}
        {(preview || file) && (
          <div className="chat-offer">
            {preview && (
              <p>
                Preview{whose && ` (${whose})`}: {asShown([previewLine(preview), detail].filter(Boolean).join(", "))}
              </p>
            )}
            {outcome && <p className="chat-outcome">{outcomeLine(outcome, deed, false, digitsOf(input.symbol))}</p>}
            {isUnanswered && !outcome && <p className="chat-outcome">{t("Belum dikirim.")}</p>}
            {file && (
              <Button small onClick={() => void chat.openReport(file)}>
                {t("Buka report")}
              </Button>
            )}
            {showSlip && !outcome && (
              <Button small onClick={showSlip}>
                {t("Lihat slip")}
              </Button>
            )}
          </div>
        )}
      </div>
    </div>
  );
}

/** The answer below it is about the account on which it was asked. */
function Question({ text, account }: { text: string; account?: string }) {
  const asShown = useAsShown();
  const whose = useNameElsewhere()(account);
  return (
    <p className="chat-question">
      {whose && <span className="chat-whose">{t("Akun {label}", { label: whose })}</span>}
      {asShown(text)}
    </p>
  );
}

interface ChatItemProps {
  item: ChatTranscriptItem;
  chat: ChatSession;
  /** The account of its question. */
  askedOn?: string;
}

export const ChatItem = memo(({ item, chat, askedOn }: ChatItemProps) => {
  const asShown = useAsShown();
  if (item.kind === "user") return <Question {...item} />;
  if (item.kind === "tool") return <Step step={item} chat={chat} askedOn={askedOn} />;
  if (item.kind === "put back") {
    return <p className="chat-outcome">{t("Dikembalikan oleh Anda: {what}.", { what: putBackText(item.what) })}</p>;
  }
  if (item.kind === "told") return <p className="chat-notice">{asShown(item.text)}</p>;
  if (item.kind === "nothing done") {
    return <p className="chat-notice">{t("Jawaban ini sendiri tidak menyiapkan dan tidak mengubah apa pun.")}</p>;
  }
  return <Markdown text={asShown(withoutThinking(item.text))} links />;
});
