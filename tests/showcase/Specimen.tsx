/*
 * Frames one titled sample of the showcase in a card, which also gets the class `wide` when
 * `isWide` is set.
 */
import type { ReactNode } from 'react';
import { classes } from '../../client/shell/ui/classes.ts';

interface SpecimenProps {
  title: string;
  isWide?: boolean;
  children: ReactNode;
}

export function Specimen({ title, isWide, children }: SpecimenProps) {
  return (
    <section className={classes('card specimen stack', isWide && 'wide')}>
      <h2 className="note">{title}</h2>
      {children}
    </section>
  );
}
