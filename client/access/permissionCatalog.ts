import { useReading } from '../shell/records/useReading.ts';
import type { PermissionCatalog, PermissionResource } from './people.ts';

/** Everything that a role can allow; it changes with the server's version only. */
export const usePermissionCatalog = () =>
  useReading<PermissionCatalog>('/permissions', { staleTime: 600_000 });

/** No screen uses them, so nobody is asked about them. A role that has them keeps them. */
const HIDDEN_PERMISSION_RESOURCES = ['checklistTemplates', 'checklistSubmissions'];

const isShown = ({ resource }: { resource: string }) => !HIDDEN_PERMISSION_RESOURCES.includes(resource);

/** A group of the catalog, with the resources that can be chosen. */
export type PermissionGroup = PermissionCatalog['groups'][number];

/** The groups, without what is hidden or does not fit the search. */
export function findGroups(
  groups: readonly PermissionGroup[],
  search = '',
  wordFor = (text: string) => text,
) {
  const wanted = search.trim().toLowerCase();
  const fits = ({ label, description, routes, permissions }: PermissionResource) =>
    [
      ...[label, description].flatMap(text => [text, wordFor(text)]),
      ...permissions.flatMap(permission => [permission.name, wordFor(permission.label)]),
      ...routes,
    ].some(text => text.toLowerCase().includes(wanted));
  return groups
    .map(group => ({ ...group, resources: group.resources.filter(each => isShown(each) && fits(each)) }))
    .filter(group => group.resources.length > 0);
}

/** The keys of what can be chosen of some resources. */
export const keysOf = (resources: readonly PermissionResource[]) =>
  resources.flatMap(({ permissions }) => permissions.flatMap(({ permission_id }) => permission_id ?? []));

/** The choice with these keys, or without them. */
export const choose = (chosen: readonly number[], keys: readonly number[], isWanted: boolean) =>
  isWanted ? [...new Set([...chosen, ...keys])] : chosen.filter(key => !keys.includes(key));
