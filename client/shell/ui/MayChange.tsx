import type { ReactNode } from 'react';
import { useRights } from '../session/rights.ts';

/** A form, or a part of one. Whoever may not change the resource finds its fields locked, and no buttons. */
export const MayChange = ({ resource, children }: { resource: string; children: ReactNode }) => (
  <fieldset className="boxless" disabled={!useRights(resource).update}>
    {children}
  </fieldset>
);
