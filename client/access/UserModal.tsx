/*
 * The form for a user account. Without an id it also asks for a username and a password; with one
 * it leaves both out. Roles and locations are loaded only if the signed-in user may read them and
 * is not editing the own account without full access. The chosen role is then looked up among the
 * loaded ones, and its permissions decide which warnings appear below the fields.
 */
import { useQuery } from '@tanstack/react-query';
import type { Location } from '../catalog/catalogTypes.ts';
import { useChoices, useDeselectDeleted } from '../shell/records/choices.ts';
import { combineQueries, readAll } from '../shell/records/lists.ts';
import { useRecordForm } from '../shell/records/useRecordForm.ts';
import { usePermissions } from '../shell/session/permissions.ts';
import { useSession } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Options, SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { Notice } from '../shell/ui/Signs.tsx';
import type { Role, User } from './accessTypes.ts';
import { PasswordField } from './PasswordField.tsx';

/**
 * The location is a text here, because a select element delivers texts; '' stands for no location.
 */
const EMPTY = { username: '', email: '', full_name: '', password: '', role: '', location_id: '' };

/**
 * Null values become '', and a location id of 7 becomes '7' to match its option. Username and
 * password keep the empty values of EMPTY, as the form does not show them for an existing user.
 */
const valuesOf = ({ email, full_name, role, assigned_location_id }: User) => ({
  ...EMPTY,
  email: email ?? '',
  full_name: full_name ?? '',
  role: role ?? '',
  location_id: String(assigned_location_id ?? ''),
});

export function UserModal({ id, onClose }: { id?: number; onClose: () => void }) {
  const { t, wordFor } = useTexts();
  const { hasPermission, hasFullAccess } = usePermissions();
  const ownId = useSession()?.user.user_id;
  // Fields that the signed-in user may not read or change are hidden, and keep their values.
  const mayChoose = hasFullAccess || id !== ownId;
  // Switches both the query and the select field, so a field is never shown without its query
  // being enabled.
  const seesRoles = mayChoose && hasPermission('roles', 'read');
  const seesLocations = mayChoose && hasPermission('locations', 'read');
  // While disabled, the query fetches nothing, so the code below must cope with missing data.
  const roles = useQuery({
    queryKey: ['/roles', 'choices'],
    queryFn: () => readAll<Role>('/roles', { sortBy: 'name', sortOrder: 'ASC' }),
    enabled: seesRoles,
  });
  const locations = useChoices<Location>('/locations', { enabled: seesLocations });
  const { form, field, dialog, required, email, atLeast, stored } = useRecordForm({
    kind: 'user',
    path: '/users',
    id,
    empty: EMPTY,
    valuesOf,
    // A password is sent untrimmed, unlike other texts: blanks belong to it.
    bodyOf: ({ password }) => ({ password }),
    isSecret: true,
    onClose,
  });
  const [chosenRole, location] = form.watch(['role', 'location_id']);
  const names = roles.data?.map(({ name }) => name);
  // Until the roles are loaded this passes undefined, not a list that holds the stored role alone.
  // The stored role is added because the loaded list may lack it: ['cashier', 'clerk'] with a
  // stored 'helper' gives all three.
  useDeselectDeleted(form, 'role', names && [...names, stored?.role]);
  const places = locations.data?.map(({ location_id }) => location_id);
  // The same for locations. The list holds numbers or a missing value, while the form holds texts.
  useDeselectDeleted(form, 'location_id', places && [...places, stored?.assigned_location_id]);
  // Found by name, since the options have no value attribute and so deliver their text. Undefined
  // if no role is chosen, the list is not loaded or the name is not in it.
  const role = roles.data?.find(({ name }) => name === chosenRole);
  // Gives undefined without a role, which counts as no below.
  const allows = (permission: string) => role?.permissions.some(({ name }) => name === permission);
  // True for a role that may read terminals or create orders but not read all terminals. With
  // posOrders.create alone, a missing location brings up the warning; with posTerminals.readAll
  // added, it does not.
  const worksAtTills =
    (allows('posTerminals.read') || allows('posOrders.create')) && !allows('posTerminals.readAll');
  // A role that is chosen but not found raises no warning about permissions: undefined is not 0.
  // The options leave out roles with full access unless the signed-in user has it too.
  return (
    <FormDialog
      {...dialog}
      record={combineQueries(dialog.record, seesRoles && roles, seesLocations && locations)}
    >
      {!id && (
        <TextField
          {...fieldTexts(t, 'modals.user.username', '*')}
          autoComplete="off"
          maxLength={50}
          {...field('username', { ...required, ...atLeast(3, 'validation.usernameMinLength') })}
        />
      )}
      <TextField
        isWhole={id !== undefined}
        type="email"
        {...fieldTexts(t, 'modals.user.email', '*')}
        autoComplete="off"
        maxLength={255}
        {...field('email', { ...required, ...email })}
      />
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.user.fullName', '*')}
        autoComplete="off"
        maxLength={255}
        {...field('full_name', { ...required, ...atLeast(2, 'validation.fullNameMinLength') })}
      />
      {!id && (
        <PasswordField
          {...fieldTexts(t, 'modals.user.password', '*')}
          {...field('password', { ...required, ...atLeast(6, 'validation.passwordMinLength') })}
        />
      )}
      {seesRoles && (
        <SelectField
          label={t('modals.user.role')}
          note={wordFor(role?.description ?? '')}
          {...form.register('role')}
        >
          <option value="">{t('modals.user.noRole')}</option>
          {roles.data
            ?.filter(role => hasFullAccess || !role.is_full_access)
            .map(({ role_id, name }) => (
              <option key={role_id}>{name}</option>
            ))}
        </SelectField>
      )}
      {seesLocations && (
        <SelectField label={t('modals.user.location')} {...form.register('location_id')}>
          <option value="">{t('modals.user.noLocation')}</option>
          <Options of={locations.data?.map(({ location_id, name }) => [location_id, name])} />
        </SelectField>
      )}
      {(!chosenRole || role?.permissions.length === 0) && (
        <Notice tone="warn">
          {role ? t('modals.user.emptyRole', { role: role.name }) : t('modals.user.withoutRole')}
        </Notice>
      )}
      {worksAtTills && !location && <Notice tone="warn">{t('modals.user.withoutLocation')}</Notice>}
    </FormDialog>
  );
}
