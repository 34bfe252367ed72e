/** An account that has notes in the journal, and all of their tags. */
export interface JournalTags {
  account: string;
  tags: string[];
}
