import { t } from "../../../shared/i18n/t.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { AccountTag } from "../../account/widgets.tsx";
import { useApp } from "../../base/app-context.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { alertToasts, closeAlertToast } from "./toasts.ts";
import "./alert-toasts.css";

/** The alerts that have just fired, over whatever screen is shown. */
export function AlertToasts() {
  const { accounts } = useApp();
  const toasts = alertToasts.use();
  const asShown = useAsShown();
  // The region stays while it is empty: a screen reader tells only what comes into one that it knows.
  return (
    <div className="alert-toasts" role={toasts.length > 0 ? "status" : undefined} aria-live="polite" {...AI_DENY}>
      {toasts.map(({ id, title, account, text }) => (
        <article key={id} className="alert-toast" aria-label={asShown(title)}>
          <Icon name="alert" size={18} />
          <div className="copyable">
            <b>{asShown(title)}</b>{" "}
            {accounts.length > 1 && <AccountTag a={accounts.find(({ key }) => key === account)} />}
            {text !== title && <p>{asShown(text)}</p>}
          </div>
          <IconButton label={t("Tutup pemberitahuan")} small onClick={() => closeAlertToast(id)}>
            <Icon name="t-no" size={14} />
          </IconButton>
        </article>
      ))}
    </div>
  );
}
