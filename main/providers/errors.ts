import { APIConnectionError, APIError } from "@anthropic-ai/sdk";
import { errorText } from "../../shared/error-text.ts";
import { ANTHROPIC_KEY_REFUSED, ANTHROPIC_NO_CREDIT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";

/** Some services repeat the key that they refuse. Those that take none get a short word in its place. */
export const withoutKey = (text: string, key: string): string => (key.length < 8 ? text : text.replaceAll(key, "…"));

/** What the service itself says, without the client's additions. */
const said = (error: unknown): string => {
  if (error instanceof APIError && error.apiMessage) return error.apiMessage;
  return errorText(error);
};

/** An error in the middle of an answer has no status, but tells its kind: the status with which it comes before one. */
const STATUSES: Readonly<Record<string, number>> = {
  rate_limit_error: 429,
  api_error: 500,
  timeout_error: 504,
  overloaded_error: 529,
};

/** Why a request to Anthropic failed, for the user. */
export function explain(failure: unknown): string {
  const error = said(failure);
  if (!(failure instanceof APIError)) return t("Terjadi kesalahan: {error}", { error });
  if (failure instanceof APIConnectionError) {
    return t("Tidak bisa terhubung ke Anthropic. Periksa koneksi internet lalu coba lagi.");
  }
  const { type, status = STATUSES[type ?? ""] } = failure;
  if (status === 401) return t(ANTHROPIC_KEY_REFUSED);
  if (status === 403) {
    return t("API key ini tidak punya izin untuk model yang dipakai. Periksa pengaturan akun Anthropic Anda.");
  }
  if (status === 404) {
    return t(
      "Model yang dipilih tidak ditemukan atau tidak tersedia untuk akun Anda. Pilih model lain di bawah kotak pesan.",
    );
  }
  if (status === 429) {
    return t("Terlalu banyak permintaan atau batas akun Anthropic tercapai. Tunggu sebentar lalu coba lagi.");
  }
  if (status === 400) {
    return /credit balance|billing/i.test(error)
      ? t(ANTHROPIC_NO_CREDIT)
      : t("Permintaan ditolak oleh Anthropic: {error}", { error });
  }
  if (status !== undefined && status >= 500) {
    return t("Server Anthropic sedang bermasalah atau sibuk. Coba lagi beberapa saat lagi.");
  }
  if (status === undefined) return explainStatus("Anthropic", status, error);
  return t("Anthropic melaporkan error {status}: {error}", { status, error });
}

/** Why another service refused, for the user; status 0 when it could not be reached. */
export function explainStatus(name: string, status: number | undefined, error: string): string {
  if (status === 0) return t("Tidak bisa terhubung ke {name}. Periksa alamat endpoint dan koneksi internet.", { name });
  if (status === 401) {
    return t("API key ditolak oleh {name}. Periksa key dan alamat endpoint di Pengaturan > AI > Penyedia AI.", {
      name,
    });
  }
  if (status === 403 || status === 404) {
    return t(
      "{name} menolak model atau alamat yang dipakai. Periksa nama model dan alamat endpoint di Pengaturan > AI > Penyedia AI.",
      { name },
    );
  }
  if (status === 429) {
    return t("Terlalu banyak permintaan atau kuota di {name} habis. Tunggu sebentar lalu coba lagi.", { name });
  }
  // An error in the middle of an answer has no status.
  if (status === undefined) return t("{name} melaporkan error: {error}", { name, error });
  return t("{name} melaporkan error {status}: {error}", { name, status, error });
}

/** The same for a failure of a client of the Messages protocol. */
export function explainOther(name: string, failure: unknown): string {
  const error = said(failure);
  if (!(failure instanceof APIError)) return t("Terjadi kesalahan: {error}", { error });
  return explainStatus(name, failure instanceof APIConnectionError ? 0 : failure.status, error);
}
