/*
 * The form for a role's name, description and permissions, both for a new role and for an existing
 * one. useRecordForm holds the values being edited, and the permission catalog supplies the groups
 * to choose from and the names that carry full access. Every change of the name is checked against
 * those names, which decides whether the editor shows the user's own selection or everything. The
 * dialog gets the record and the catalog as one combined query.
 */
import { combineQueries } from '../shell/records/lists.ts';
import { useRecordForm } from '../shell/records/useRecordForm.ts';
import { requireText } from '../shell/records/validationRules.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { Notice } from '../shell/ui/Signs.tsx';
import type { Role } from './accessTypes.ts';
import { PermissionEditor } from './PermissionEditor.tsx';
import { permissionIdsOf, usePermissionCatalog } from './permissionCatalog.ts';
import './access.css';

/**
 * The cast gives the list its element type; under strict checks a bare [] would accept no numbers.
 */
const EMPTY = { name: '', description: '', permission_ids: [] as number[] };

export function RoleModal({ id, onClose }: { id?: number; onClose: () => void }) {
  const { t } = useTexts();
  const catalog = usePermissionCatalog();
  const { groups = [], fullAccessRoles = [] } = catalog.data ?? {};
  // Blanks around the name and its case do not count: " Admin " is looked up as "admin". Until the
  // catalog is loaded the list is empty, so no name matches.
  const hasFullAccess = (name: string) => fullAccessRoles.includes(name.trim().toLowerCase());
  const { form, field, dialog, atLeast, stored } = useRecordForm({
    kind: 'role',
    path: '/roles',
    id,
    empty: EMPTY,
    // Turns a stored role into form values. A null description becomes '', and permissions with
    // the ids 3 and 7 become [3, 7].
    valuesOf: ({ name, description, permissions }: Role) => ({
      name,
      description: description ?? '',
      permission_ids: permissions.map(({ permission_id }) => permission_id),
    }),
    onClose,
  });
  // Watching makes the checks below follow the typing.
  const { name, permission_ids } = form.watch();
  // Full access depends on the name alone. The selection is kept for the case that the user types another name.
  const isFull = hasFullAccess(name);
  // The client limits its menu for users of the role with this name.
  const isCashier = name.trim().toLowerCase() === 'cashier';
  // Only shown as chosen while the name gives full access; it is not written to the form, where
  // permission_ids stays as it was.
  const everything = permissionIdsOf(groups.flatMap(({ resources }) => resources));
  return (
    <FormDialog {...dialog} className="role-dialog" record={combineQueries(dialog.record, catalog)}>
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.role.roleName', '*')}
        maxLength={50}
        {...field('name', {
          validate: requireText(t('validation.roleNameRequired')),
          ...atLeast(2, 'validation.roleNameMinLength'),
        })}
      />
      {stored?.name === 'cashier' && !isCashier && (
        <div className="whole">
          <Notice tone="warn">{t('modals.role.cashierRenamed')}</Notice>
        </div>
      )}
      <TextArea
        {...fieldTexts(t, 'modals.role.description')}
        rows={2}
        maxLength={255}
        {...form.register('description')}
      />
      <PermissionEditor
        groups={groups}
        chosen={isFull ? everything : permission_ids}
        stored={stored?.permissions.map(({ permission_id }) => permission_id) ?? []}
        isFull={isFull}
        isCashier={isCashier}
        onChoose={chosen => form.setValue('permission_ids', chosen)}
      />
    </FormDialog>
  );
}
