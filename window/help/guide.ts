/*
 * Builds the sections for both languages once, on loading. The language is asked at each call, and
 * whatever isn't "en" gets the Indonesian guide.
 */
import { getLang } from "../../shared/i18n/t.ts";
import { WRITTEN_SECTIONS } from "./sections/index.ts";
import { type GuideSection, inLanguage } from "./written.ts";

const HELP_TITLE_ID = "Panduan Zuvara";
const HELP_TITLE_EN = "Zuvara guide";
export const HELP_SECTIONS_ID = inLanguage(WRITTEN_SECTIONS, "id");
export const HELP_SECTIONS_EN = inLanguage(WRITTEN_SECTIONS, "en");

export const helpGuide = (): { title: string; help: readonly GuideSection[] } =>
  getLang() === "en"
    ? { title: HELP_TITLE_EN, help: HELP_SECTIONS_EN }
    : { title: HELP_TITLE_ID, help: HELP_SECTIONS_ID };
