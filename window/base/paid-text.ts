import { t } from "../../shared/i18n/t.ts";

/** Who is paid for an AI's work: the service that answered it, or none for Claude. A local one charges nothing. */
export const paidText = (service: string | null | undefined): string =>
  service
    ? t("Dijawab oleh {name}. Bila berbayar, layanan itu menagihnya lewat API key Anda.", { name: service })
    : t("Memakai kuota langganan Claude Anda.");
