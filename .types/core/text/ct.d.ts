/*
 * Core texts come out in one module-wide language: `ct` takes none as argument, so call
 * `setCoreLang` first.
 */
import { type CorePhrase } from "./en/index.ts";
export declare const ct: (text: CorePhrase, values?: import("../../shared/i18n/translator.ts").Values) => string;
export declare const setCoreLang: (next: unknown) => void;
export declare const coreLang: () => import("../../shared/i18n/translator.ts").Lang;
export declare const coreLocale: () => "en-US" | "id-ID";
