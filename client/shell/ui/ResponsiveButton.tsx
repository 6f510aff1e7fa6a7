import { Plus } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Button } from './Button.tsx';

interface WordButtonProps extends ComponentProps<typeof Button> {
  /** Name of the action. The visible word may differ while it runs. */
  label: string;
}

/** Button that shows only its icon in narrow windows. */
export const ResponsiveButton = ({ label, children = label, ...more }: WordButtonProps) => (
  <Button aria-label={label} {...more}>
    <span className="word">{children}</span>
  </Button>
);

/** Button that adds a record to a list. */
export const AddButton = (props: Pick<WordButtonProps, 'label' | 'onClick'>) => (
  <ResponsiveButton kind="primary" icon={Plus} {...props} />
);
