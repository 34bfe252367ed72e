/*
 * Builds the text that tells of an action on an element: a verb, its name or a translated
 * fallback, and a squeezed value.
 */
import { t } from "../../../shared/i18n/t.ts";
import { accessibleName } from "../map/accessible-name.ts";
import { squeezeText } from "../map/squeeze.ts";

const LONGEST_VALUE = 40;

export const shownName = (element: Element): string => accessibleName(element) || t("kontrol tanpa nama");

export const actionText = (element: Element, verb: string): string => `${verb} ${shownName(element)}`;

export const withValue = (text: string, value: string): string => `${text}: ${squeezeText(value, LONGEST_VALUE)}`;
