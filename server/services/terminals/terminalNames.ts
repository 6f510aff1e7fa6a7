import { db } from '../../lib/database.ts';

interface NamedTerminal {
  terminal_id: number;
  terminal_name: string;
  /** Null unless another location has a terminal of the same name. */
  location_name: string | null;
}

/**
 * Names of terminals as users read them, by key. The location is added if another one has a terminal of the same name,
 * also a deleted one, because payments still name it. Every place that says into which register money goes uses it.
 */
export async function findTerminalNames(company_id: number, ids: readonly (number | null)[]) {
  const terminalIds = [...new Set(ids)].filter(id => id !== null);
  if (terminalIds.length === 0) return new Map<number, string>();
  const terminals = await db.select<NamedTerminal>(
    `SELECT terminals.terminal_id, terminals.terminal_name,
       CASE WHEN shared.terminal_name IS NOT NULL THEN locations.name END AS location_name
     FROM pos_terminals AS terminals
     LEFT JOIN locations ON locations.location_id = terminals.location_id
     LEFT JOIN (
       SELECT twins.terminal_name FROM pos_terminals AS twins
       JOIN locations AS places ON places.location_id = twins.location_id
       WHERE places.company_id = :company_id
       GROUP BY twins.terminal_name HAVING COUNT(DISTINCT twins.location_id) > 1
     ) AS shared ON shared.terminal_name = terminals.terminal_name
     WHERE terminals.terminal_id IN (:terminalIds)`,
    { company_id, terminalIds },
  );
  return new Map(terminals.map(terminal => [terminal.terminal_id, nameOf(terminal)]));
}

/** Adds the name that users read to terminals. `terminal_name` is the one that can be edited. */
export async function addDisplayNames<Terminal extends Pick<NamedTerminal, 'terminal_id' | 'terminal_name'>>(
  terminals: readonly Terminal[],
  company_id: number,
) {
  const names = await findTerminalNames(
    company_id,
    terminals.map(({ terminal_id }) => terminal_id),
  );
  return terminals.map(terminal => {
    const display_name = names.get(terminal.terminal_id) ?? terminal.terminal_name;
    return Object.assign(terminal, { display_name });
  });
}

const nameOf = ({ terminal_name, location_name }: NamedTerminal) =>
  [terminal_name, location_name].filter(Boolean).join(' · ');
