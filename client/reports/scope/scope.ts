import type { Translate } from '../../shell/texts/translator.ts';

/** The locations and terminals to which a report is limited. */
export interface ScopeSelection {
  locationIds: readonly number[];
  terminalIds: readonly number[];
}

/** All that can be chosen. */
export interface Places {
  locations: readonly { location_id: number; name: string }[];
  terminals: readonly { terminal_id: number; terminal_name: string; location_id: number }[];
}

export const buildFullScope = ({ locations, terminals }: Places): ScopeSelection => ({
  locationIds: locations.map(({ location_id }) => location_id),
  terminalIds: terminals.map(({ terminal_id }) => terminal_id),
});

export function isFullScope({ locationIds, terminalIds }: ScopeSelection, places: Places): boolean {
  const full = buildFullScope(places);
  return (
    full.locationIds.every(id => locationIds.includes(id)) &&
    full.terminalIds.every(id => terminalIds.includes(id))
  );
}

export const countChosen = ({ locationIds, terminalIds }: ScopeSelection) =>
  locationIds.length + terminalIds.length;

/** A selection in one line. */
export function describeScope(selection: ScopeSelection, places: Places, t: Translate): string {
  const { locationIds, terminalIds } = selection;
  const count = countChosen(selection);
  if (count === 0 || isFullScope(selection, places)) return t('scope.everything');
  const names = [
    places.locations.find(({ location_id }) => location_id === locationIds[0])?.name,
    places.terminals.find(({ terminal_id }) => terminal_id === terminalIds[0])?.terminal_name,
  ].filter(Boolean);
  if (count === 1 && names[0]) return names[0];
  const points = locationIds.length;
  return [
    points > 0 && t('scope.points', { count: points }),
    terminalIds.length > 0 && t('scope.terminals', { count: terminalIds.length }),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** What is left of a selection whose places may have been deleted. */
export function keepKnown(selection: ScopeSelection, places: Places): ScopeSelection {
  const known = buildFullScope(places);
  return {
    locationIds: selection.locationIds.filter(id => known.locationIds.includes(id)),
    terminalIds: selection.terminalIds.filter(id => known.terminalIds.includes(id)),
  };
}

/**
 * A selection in the words of the server, which counts a sale only where both its location and its terminal are named.
 * The terminals say it all: one that was chosen alone beside another location would count nothing.
 */
export const scopeParameters = ({ locationIds, terminalIds }: ScopeSelection) =>
  terminalIds.length > 0
    ? { terminal_ids: terminalIds.join(',') }
    : { location_ids: locationIds.join(',') || undefined };

const withIds = (ids: readonly number[], changed: readonly number[], isTicked: boolean) => [
  ...ids.filter(id => !changed.includes(id)),
  ...(isTicked ? changed : []),
];

/** Ticks terminals of a location, or leaves them out. The location itself is chosen while all its terminals are. */
export function tick(
  { locationIds, terminalIds }: ScopeSelection,
  location: { location_id: number; terminals: Places['terminals'] },
  changed: Places['terminals'],
  isTicked: boolean,
): ScopeSelection {
  const idsOf = (terminals: Places['terminals']) => terminals.map(({ terminal_id }) => terminal_id);
  const ids = withIds(terminalIds, idsOf(changed), isTicked);
  const isWhole = isTicked && idsOf(location.terminals).every(id => ids.includes(id));
  return { locationIds: withIds(locationIds, [location.location_id], isWhole), terminalIds: ids };
}
