/** All of an attachment but its content. */
export const FILE_COLUMNS = "id, strategy_id, version, name, kind, bytes, note, created_by, created_at";

/** A strategy's attachments as one JSON text, which is read in half the time of as many rows. */
export const FILE_LIST = `SELECT json_group_array(json_object(${FILE_COLUMNS.replace(/\w+/g, "'$&', $&")})) AS files
  FROM (SELECT ${FILE_COLUMNS} FROM strategy_files WHERE strategy_id = ? ORDER BY id)`;

/** The index of the files holds all that a list shows, so that no list ever touches a page of their contents. */
export const TABLES = `
  CREATE TABLE IF NOT EXISTS context_notes (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account TEXT NOT NULL,
    kind TEXT NOT NULL,
    data TEXT NOT NULL,
    created_by TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    edited INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX IF NOT EXISTS context_notes_account ON context_notes (account, kind, id);

  CREATE TABLE IF NOT EXISTS preferences (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account TEXT,
    key TEXT NOT NULL,
    text TEXT NOT NULL,
    created_by TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );

  CREATE TABLE IF NOT EXISTS strategies (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account TEXT NOT NULL,
    status TEXT NOT NULL,
    version INTEGER NOT NULL,
    data TEXT NOT NULL,
    approved_at TEXT,
    approval_note TEXT,
    created_by TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS strategies_account ON strategies (account, status);

  CREATE TABLE IF NOT EXISTS strategy_versions (
    strategy_id INTEGER NOT NULL,
    version INTEGER NOT NULL,
    data TEXT NOT NULL,
    saved_by TEXT NOT NULL,
    saved_at TEXT NOT NULL,
    PRIMARY KEY (strategy_id, version)
  );

  CREATE TABLE IF NOT EXISTS strategy_files (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    strategy_id INTEGER NOT NULL,
    version INTEGER NOT NULL,
    name TEXT NOT NULL,
    kind TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    note TEXT,
    content TEXT NOT NULL,
    created_by TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS strategy_files_strategy
    ON strategy_files (strategy_id, id, version, name, kind, bytes, note, created_by, created_at);
`;
