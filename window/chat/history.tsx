import { type FormEvent, useRef, useState } from "react";
import type { ConversationSummary } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { selectText } from "../base/state/stray-keys.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { useBorrowedFocus } from "../base/widgets/focus.ts";
import { Icon } from "../base/widgets/icons.tsx";
import { useLayer } from "../base/widgets/layers.ts";
import { LimitedInput } from "../base/widgets/limited-text.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import { chatTimeLabel } from "./labels.ts";
import type { ChatSession } from "./session.ts";

/** More conversations than this can be searched. */
const FEW = 5;
const MAX_TITLE = 120;

function RenameForm({ title, onSave, onClose }: { title: string; onSave(title: string): void; onClose(): void }) {
  const [typed, setTyped] = useState(title);
  const form = useRef<HTMLFormElement>(null);
  useLayer("beside", form, onClose);
  useBorrowedFocus(form, "input");
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSave(typed.trim());
    onClose();
  };
  return (
    <form ref={form} className="chat-ask" onSubmit={submit}>
      <LimitedInput
        aria-label={t("Judul percakapan")}
        most={MAX_TITLE}
        value={typed}
        onFocus={selectText}
        onChange={(event) => setTyped(event.target.value)}
      />
      <Button small kind="main" type="submit" disabled={!typed.trim()}>
        {t("SIMPAN")}
      </Button>
      <Button small onClick={onClose}>
        {t("BATAL")}
      </Button>
    </form>
  );
}

interface DeleteQuestionProps {
  /** What a screen reader announces. */
  label: string;
  text: string;
  yes: string;
  onYes(): void;
  onClose(): void;
}

function DeleteQuestion({ label, text, yes, onYes, onClose }: DeleteQuestionProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayer("beside", box, onClose);
  useBorrowedFocus(box, "[data-autofocus]");
  const agree = () => {
    onYes();
    onClose();
  };
  return (
    <div ref={box} className="chat-ask" role="alertdialog" aria-label={label}>
      <p>{text}</p>
      <Button small kind="danger" onClick={agree}>
        {yes}
      </Button>
      <Button small data-autofocus onClick={onClose}>
        {t("BATAL")}
      </Button>
    </div>
  );
}

/** The one form or question that is open. */
type Asking = { to: "rename" | "delete"; id: number } | { to: "delete all"; id?: undefined };

interface RowProps {
  chat: ChatSession;
  conversation: ConversationSummary;
  asking: Asking["to"] | undefined;
  onAsk(asking: Asking | undefined): void;
  onChosen(): void;
}

function HistoryRow({ chat, conversation: { id, title, updated_at }, asking, onAsk, onChosen }: RowProps) {
  const shownTitle = useAsShown()(title);
  const shown = chat.state.usePart(({ current }) => current === id);
  const answering = chat.state.usePart(({ busy }) => busy && shown);
  const close = () => onAsk(undefined);
  const choose = () => {
    if (!shown) void chat.choose(id);
    onChosen();
  };
  return (
    <li>
      <div className="chat-history-row" aria-current={shown || undefined}>
        <Tip text={t("Buka percakapan ini")} side="left">
          <button type="button" className="chat-history-open" onClick={choose}>
            <span>{shownTitle}</span>
            <small>{shown ? t("sedang dibuka") : chatTimeLabel(updated_at)}</small>
          </button>
        </Tip>
        <IconButton
          small
          label={t("Ganti judul: {title}", { title: shownTitle })}
          tip={t("Ganti judul")}
          onClick={() => onAsk({ to: "rename", id })}
        >
          <Icon name="edit" size={16} />
        </IconButton>
        <IconButton
          small
          label={t("Hapus percakapan: {title}", { title: shownTitle })}
          tip={t("Hapus percakapan")}
          disabled={answering}
          onClick={() => onAsk({ to: "delete", id })}
        >
          <Icon name="trash" size={16} />
        </IconButton>
      </div>
      {asking === "rename" && (
        <RenameForm title={title} onSave={(title) => void chat.rename(id, title)} onClose={close} />
      )}
      {asking === "delete" && (
        <DeleteQuestion
          label={t("Hapus percakapan ini?")}
          text={t("Hapus percakapan ini? Tidak bisa dikembalikan.")}
          yes={t("HAPUS")}
          onYes={() => void chat.remove(id)}
          onClose={close}
        />
      )}
    </li>
  );
}

export function ChatHistory({ chat, onChosen }: Pick<RowProps, "chat" | "onChosen">) {
  const conversations = chat.state.usePart((state) => state.conversations);
  const busy = chat.state.usePart((state) => state.busy);
  const [search, setSearch] = useState("");
  const [asking, setAsking] = useState<Asking>();
  const n = conversations.length;
  const sought = n > FEW ? search.trim().toLowerCase() : "";
  const found = conversations.filter(({ title }) => title.toLowerCase().includes(sought));
  return (
    <section>
      <h4>
        {t("Riwayat percakapan")} <span>{n}</span>
      </h4>
      {n > FEW && (
        <input
          type="search"
          aria-label={t("Cari judul percakapan")}
          placeholder={t("Cari judul percakapan")}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
      )}
      {found.length === 0 ? (
        <p className="muted">{n === 0 ? t("Belum ada percakapan tersimpan.") : t("Tidak ada judul yang cocok.")}</p>
      ) : (
        <ul className="chat-history">
          {found.map((conversation) => (
            <HistoryRow
              key={conversation.id}
              chat={chat}
              conversation={conversation}
              asking={asking?.id === conversation.id ? asking.to : undefined}
              onAsk={setAsking}
              onChosen={onChosen}
            />
          ))}
        </ul>
      )}
      {n > 1 && (
        <Button small disabled={busy} onClick={() => setAsking({ to: "delete all" })}>
          {t("Hapus semua riwayat")}
        </Button>
      )}
      {asking?.to === "delete all" && (
        <DeleteQuestion
          label={t("Hapus semua percakapan?")}
          text={t("Hapus semua {n} percakapan? Tidak bisa dikembalikan.", { n })}
          yes={t("HAPUS SEMUA")}
          onYes={() => void chat.removeAll()}
          onClose={() => setAsking(undefined)}
        />
      )}
    </section>
  );
}
