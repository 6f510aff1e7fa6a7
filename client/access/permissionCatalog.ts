import { useApiQuery } from '../shell/records/useApiQuery.ts';
import { foldText } from '../shell/values/foldText.ts';
import type { PermissionCatalog, PermissionResource } from './accessTypes.ts';

/** All permissions that a role can have. Cached for long, because they only change with the server's version. */
export const usePermissionCatalog = () =>
  useApiQuery<PermissionCatalog>('/permissions', { staleTime: 600_000 });

/** Resources that no screen uses, so the editor hides them. A role that has their permissions keeps them. */
const HIDDEN_PERMISSION_RESOURCES = ['checklistTemplates', 'checklistSubmissions'];

const isShown = ({ resource }: { resource: string }) => !HIDDEN_PERMISSION_RESOURCES.includes(resource);

/** A group of resources with their permissions. */
export type PermissionGroup = PermissionCatalog['groups'][number];

/** The groups with the resources that match the search, without hidden resources and empty groups. */
export function filterPermissionGroups(
  groups: readonly PermissionGroup[],
  search = '',
  wordFor = (text: string) => text,
) {
  const searchText = foldText(search);
  const isMatch = ({ label, description, routes, permissions }: PermissionResource) =>
    [
      ...[label, description].flatMap(text => [text, wordFor(text)]),
      ...permissions.flatMap(permission => [permission.name, wordFor(permission.label)]),
      ...routes,
    ].some(text => foldText(text).includes(searchText));
  return groups
    .map(group => ({ ...group, resources: group.resources.filter(each => isShown(each) && isMatch(each)) }))
    .filter(group => group.resources.length > 0);
}

/** The ids of all permissions of the resources. One that the server has not stored yet has none. */
export const permissionIdsOf = (resources: readonly PermissionResource[]) =>
  resources.flatMap(({ permissions }) => permissions.flatMap(({ permission_id }) => permission_id ?? []));

/** Adds the ids to the selection, or removes them. */
export const updateSelection = (chosen: readonly number[], keys: readonly number[], isWanted: boolean) =>
  isWanted ? [...new Set([...chosen, ...keys])] : chosen.filter(key => !keys.includes(key));
