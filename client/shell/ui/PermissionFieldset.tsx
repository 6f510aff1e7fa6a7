import type { ReactNode } from 'react';
import { useRights } from '../session/rights.ts';

/** Disables a form, or a part of one, and hides its buttons for users who may not update the resource. */
export const PermissionFieldset = ({ resource, children }: { resource: string; children: ReactNode }) => (
  <fieldset className="boxless" disabled={!useRights(resource).update}>
    {children}
  </fieldset>
);
