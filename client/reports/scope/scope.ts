import type { Translate } from '../../shell/texts/translator.ts';

/** Locations and terminals to which a report is limited. */
export interface ScopeSelection {
  locationIds: readonly number[];
  terminalIds: readonly number[];
}

/** All locations and terminals that can be selected. */
export interface Places {
  locations: readonly { location_id: number; name: string }[];
  terminals: readonly {
    terminal_id: number;
    terminal_name: string;
    /** Name with the location, if another one has a terminal of the same name. */
    display_name: string;
    location_id: number;
  }[];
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

/** Describes a selection in one line. */
export const describeScope = (selection: ScopeSelection, places: Places, t: Translate) =>
  isFullScope(selection, places) ? t('scope.everything') : describeSelection(selection, places, t);

/** The same, also while the places are not known. A selection of all places must be empty. */
export function describeSelection(selection: ScopeSelection, places: Places, t: Translate): string {
  const { locationIds, terminalIds } = selection;
  const count = countChosen(selection);
  if (count === 0) return t('scope.everything');
  const names = [
    places.locations.find(({ location_id }) => location_id === locationIds[0])?.name,
    places.terminals.find(({ terminal_id }) => terminal_id === terminalIds[0])?.display_name,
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

/** Removes deleted places from a stored selection, and adds new terminals of its locations. */
export function reconcileSelection(selection: ScopeSelection, places: Places): ScopeSelection {
  const { locationIds, terminalIds } = selection;
  const isChosen = ({ terminal_id, location_id }: Places['terminals'][number]) =>
    terminalIds.includes(terminal_id) || locationIds.includes(location_id);
  return {
    locationIds: locationIds.filter(id => places.locations.some(({ location_id }) => location_id === id)),
    terminalIds: places.terminals.filter(isChosen).map(({ terminal_id }) => terminal_id),
  };
}

/**
 * Query parameters for a selection. A location includes its sales at terminals that are now inactive or deleted: only
 * then do the locations add up to the total.
 */
export function scopeParameters({ locationIds, terminalIds }: ScopeSelection, { terminals }: Places) {
  const isInside = (id: number) =>
    terminals.some(each => each.terminal_id === id && locationIds.includes(each.location_id));
  return {
    location_ids: locationIds.join(',') || undefined,
    single_terminal_ids: terminalIds.filter(id => !isInside(id)).join(',') || undefined,
  };
}

const withIds = (ids: readonly number[], changed: readonly number[], isTicked: boolean) => [
  ...ids.filter(id => !changed.includes(id)),
  ...(isTicked ? changed : []),
];

/** Selects or deselects terminals of a location. The location is selected while all its terminals are. */
export function updateSelection(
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
