/*
 * Lets the user search the permission catalogue and select what a role allows. The selection
 * belongs to the parent: a checkbox reports ids and the wanted state, PermissionEditor merges them
 * into the current selection, and the result goes up through onChoose and returns as chosen. Only
 * the search text is kept here. For a role with full access the same view is shown, but locked.
 */
import { Lock } from 'lucide-react';
import { useState } from 'react';
import { usePermissions } from '../shell/session/permissions.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Checkbox } from '../shell/ui/Choices.tsx';
import { FormHead } from '../shell/ui/FormHead.tsx';
import { SearchBox } from '../shell/ui/ListCard.tsx';
import { Badge, Notice } from '../shell/ui/Signs.tsx';
import type { PermissionResource } from './accessTypes.ts';
import {
  filterPermissionGroups,
  type PermissionGroup,
  permissionIdsOf,
  updateSelection,
} from './permissionCatalog.ts';

interface PermissionEditorProps {
  groups: readonly PermissionGroup[];
  /** The ids of the selected permissions. */
  chosen: readonly number[];
  /** The ids of the permissions that the role has on the server. */
  stored: readonly number[];
  /** True if the role allows everything, whatever is selected. */
  isFull: boolean;
  /**
   * Only adds a warning here; it does not lock anything.
   */
  isCashier: boolean;
  /**
   * Receives the whole new selection, not just the change.
   */
  onChoose: (chosen: number[]) => void;
}

export function PermissionEditor(props: PermissionEditorProps) {
  const { groups, chosen, stored, isFull, isCashier, onChoose } = props;
  const { t, wordFor } = useTexts();
  const [typed, type] = useState('');
  const found = filterPermissionGroups(groups, typed, wordFor);
  // Leaves out the search text, so that the summary and the badges of selected permissions do not
  // shrink while the user searches.
  const all = filterPermissionGroups(groups).flatMap(({ resources }) => resources);
  const access = isFull ? 'fullAccess' : 'customAccess';
  // Writes selected and available permissions as a fraction: with the ids 1, 2 and 3 and a
  // selection of 2, 3 and 9, the result is "2/3", because 9 is not among these resources.
  const countOf = (resources: readonly PermissionResource[]) => {
    const keys = permissionIdsOf(resources);
    return `${keys.filter(key => chosen.includes(key)).length}/${keys.length}`;
  };
  return (
    <div className="stack whole">
      <FormHead
        title={t('modals.role.summary')}
        note={`${t(`modals.role.${access}Note`)} ${t(`modals.role.${access}Description`)}`}
      />
      <p className="row">
        <Badge tone="brand">
          {countOf(all)} {t('modals.role.permissions')}
        </Badge>
        <Badge>{t(`modals.role.${access}`)}</Badge>
      </p>
      <ChosenPermissions resources={all} chosen={chosen} />
      <FormHead title={t('modals.role.permissionsLabel')} note={t('modals.role.permissionsHelp')} />
      {isFull && (
        <Notice tone="brand" icon={Lock}>
          {t('modals.role.lockedPermissions')}
        </Notice>
      )}
      {isCashier && <Notice tone="warn">{t('modals.role.cashierNote')}</Notice>}
      <SearchBox search={{ typed, type }} label={t('modals.role.permissionSearchPlaceholder')} />
      {found.length === 0 && <p className="note">{t('modals.role.noPermissionsFound')}</p>}
      {found.map(({ key, label, description, resources }) => (
        <section key={key} className="permissions">
          <FormHead title={wordFor(label)} note={wordFor(description)}>
            <Badge>{countOf(resources)}</Badge>
          </FormHead>
          {resources.map(resource => (
            <ResourcePermissions
              key={resource.resource}
              resource={resource}
              chosen={chosen}
              stored={stored}
              isLocked={isFull}
              onChoose={(keys, isWanted) => onChoose(updateSelection(chosen, keys, isWanted))}
            />
          ))}
        </section>
      ))}
    </div>
  );
}

/**
 * With 11 selected permissions, 8 badges and "+3" appear; with exactly 8 there is no extra badge.
 */
const MAX_BADGES = 8;

/** The first selected permissions, and the number of the others. */
function ChosenPermissions(props: { resources: readonly PermissionResource[]; chosen: readonly number[] }) {
  const { t, wordFor } = useTexts();
  // The badges follow the order of the catalogue, not the order of selection. Selected ids that
  // the catalogue does not contain are left out.
  const chosen = props.resources.flatMap(({ permissions }) =>
    permissions.filter(({ permission_id }) => permission_id && props.chosen.includes(permission_id)),
  );
  if (chosen.length === 0) return null;
  return (
    <p className="granted row">
      <span className="note">{t('modals.role.selected')}</span>
      {chosen.slice(0, MAX_BADGES).map(({ name, resource_label, label }) => (
        <Badge key={name}>{`${wordFor(resource_label)} · ${wordFor(label)}`}</Badge>
      ))}
      {chosen.length > MAX_BADGES && <Badge>{`+${chosen.length - MAX_BADGES}`}</Badge>}
    </p>
  );
}

interface ResourcePermissionsProps {
  resource: PermissionResource;
  chosen: readonly number[];
  /**
   * Keeps a removed permission editable: a user who lacks it can still tick it again, because the
   * role has it on the server.
   */
  stored: readonly number[];
  /**
   * Disables the fieldset, and with it the form controls inside, whatever their own state is.
   */
  isLocked: boolean;
  /**
   * A single checkbox passes one id, the checkbox of the resource all editable ones.
   */
  onChoose: (keys: number[], isWanted: boolean) => void;
}

function ResourcePermissions({ resource, chosen, stored, isLocked, onChoose }: ResourcePermissionsProps) {
  const { wordFor } = useTexts();
  const { hasPermission } = usePermissions();
  const label = wordFor(resource.label);
  // Users can only add permissions that they have themselves or that the role has already, but remove any.
  const editable = resource.permissions.filter(
    ({ permission_id, action }) =>
      permission_id &&
      ([...chosen, ...stored].includes(permission_id) || hasPermission(resource.resource, action)),
  );
  // Drops missing ids, which also narrows the type to plain numbers.
  const keys = editable.flatMap(({ permission_id }) => permission_id ?? []);
  // Selected permissions are always editable, so this counts all selected ones of the resource.
  const count = keys.filter(key => chosen.includes(key)).length;
  // Includes permissions that the user may not add. With 4 in total, 3 editable and 2 selected,
  // the box is mixed, and a press selects all 3 because 2 < 3. It then stays mixed at 3 of 4, and
  // the next press removes the 3.
  const total = permissionIdsOf([resource]).length;
  return (
    <fieldset disabled={isLocked}>
      <Checkbox
        label={label}
        note={wordFor(resource.description)}
        checked={count > 0 && count === total}
        isMixed={count > 0 && count < total}
        disabled={keys.length === 0}
        onChange={() => onChoose(keys, count < keys.length)}
      />
      <div>
        {resource.permissions.map(permission => {
          // A permission without an id is listed, but its box stays empty and disabled, since
          // there is nothing to send for it.
          const { permission_id, name } = permission;
          const action = wordFor(permission.label);
          return (
            <Checkbox
              key={name}
              label={action}
              aria-label={`${label} · ${action}`}
              title={name}
              checked={permission_id !== null && chosen.includes(permission_id)}
              disabled={!editable.includes(permission)}
              onChange={event => permission_id && onChoose([permission_id], event.target.checked)}
            />
          );
        })}
      </div>
    </fieldset>
  );
}
