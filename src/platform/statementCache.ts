/** More texts than the app has queries; lists of changing length would otherwise fill the memory. */
const MAX_STATEMENTS = 300;

/** Prepared statements by their text; the one unused for longest goes first. */
export class StatementCache<Statement> {
  private readonly statements = new Map<string, Statement>();

  constructor(
    private readonly prepare: (sql: string) => Statement,
    private readonly finalize: (statement: Statement) => void,
  ) {}

  get(sql: string): Statement {
    const kept = this.statements.get(sql);
    const statement = kept ?? this.prepare(sql);
    this.statements.delete(sql);
    this.statements.set(sql, statement); // a map keeps its order: the last used stands last
    if (!kept && this.statements.size > MAX_STATEMENTS) this.dropOldest();
    return statement;
  }

  clear() {
    for (const statement of this.statements.values()) this.finalize(statement);
    this.statements.clear();
  }

  private dropOldest() {
    for (const [sql, statement] of this.statements) {
      this.statements.delete(sql);
      this.finalize(statement);
      return;
    }
  }
}
