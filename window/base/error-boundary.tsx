/*
 * Catches what its children throw while rendering and shows a message with one button in their
 * place. The caught error goes into state, `render` chooses by that state between the children and
 * the message, and the log entry is written apart from it. The button either loads the page anew
 * or empties the state, which mounts the children afresh; if they throw again, the message
 * returns.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { AI_DENY } from "./widgets/ai-marks.ts";
import { Button } from "./widgets/button.tsx";
import "./error-boundary.css";

interface ErrorBoundaryProps {
  /** "app": nothing is left but to load the page anew. */
  scope: "app" | "screen";
  children: ReactNode;
}

/** Shows what went wrong in place of the part that failed; everything around it goes on working. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { failed: { error: unknown } | undefined }> {
  /**
   * The error is wrapped in an object so that `throw undefined` or `throw null` still counts as a
   * failure in `render`.
   */
  override state: { failed: { error: unknown } | undefined } = { failed: undefined };

  static getDerivedStateFromError(error: unknown) {
    return { failed: { error } };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    console.error(`[zuv] ${this.props.scope} error:`, error, info.componentStack);
  }

  override render(): ReactNode {
    const { failed } = this.state;
    if (!failed) return this.props.children;
    const whole = this.props.scope === "app";
    const message = errorText(failed.error);
    return (
      <section className="error-boundary" role="alert" data-error-boundary={this.props.scope} {...AI_DENY}>
        <h2>{whole ? t("Aplikasi mengalami kesalahan") : t("Layar ini mengalami kesalahan")}</h2>
        <p>{t("Order dan posisi Anda di MT5 tidak terpengaruh. Muat ulang untuk melanjutkan.")}</p>
        <p className="error-boundary-message copyable">{message.slice(0, 300)}</p>
        <Button kind="main" onClick={() => (whole ? location.reload() : this.setState({ failed: undefined }))}>
          {whole ? t("Muat ulang aplikasi") : t("Muat ulang layar")}
        </Button>
      </section>
    );
  }
}
