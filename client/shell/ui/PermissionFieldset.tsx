import type { ReactNode } from 'react';
import { useRights } from '../session/rights.ts';
import { classes } from './classes.ts';

interface PermissionFieldsetProps {
  resource: string;
  /** True while the form is being sent, which disables it for all users. */
  isBusy?: boolean;
  children: ReactNode;
}

/** Disables a form, or a part of one, and hides its buttons for users who may not update the resource. */
export function PermissionFieldset({ resource, isBusy, children }: PermissionFieldsetProps) {
  const isReadOnly = !useRights(resource).update;
  return (
    <fieldset className={classes('boxless', isReadOnly && 'read-only')} disabled={isReadOnly || isBusy}>
      {children}
    </fieldset>
  );
}
