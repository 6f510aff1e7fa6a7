import { Plus } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Button } from './Button.tsx';

interface WordButtonProps extends ComponentProps<typeof Button> {
  /** What it does. The word in it may be another one while that is under way. */
  label: string;
}

/** A button that shows its icon alone where there is little room. */
export const WordButton = ({ label, children = label, ...more }: WordButtonProps) => (
  <Button aria-label={label} {...more}>
    <span className="word">{children}</span>
  </Button>
);

/** The next step of a list: something new in it. */
export const AddButton = (props: Pick<WordButtonProps, 'label' | 'onClick'>) => (
  <WordButton kind="primary" icon={Plus} {...props} />
);
