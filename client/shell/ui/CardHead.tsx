import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import './cardHead.css';

interface CardHeadProps {
  title: string;
  note?: ReactNode;
  /** Hides the note on phones. */
  hasSpareNote?: boolean;
  /** True if the card is not the main one of the screen: its title is then an h2. */
  isPart?: boolean;
  className?: string;
  /** Search and filters. */
  tools?: ReactNode;
  /** Actions. */
  children?: ReactNode;
}

/** Header of a card, with title, tools and actions. */
export function CardHead(props: CardHeadProps) {
  const { title, note, hasSpareNote, isPart, className, tools, children } = props;
  const Title = isPart ? 'h2' : 'h1';
  return (
    <div className={classes('list-head', className)}>
      <div>
        <Title className="title" tabIndex={-1}>
          {title}
        </Title>
        {note && <p className={classes('note', hasSpareNote && 'not-phone')}>{note}</p>}
      </div>
      {tools && <div className="tools">{tools}</div>}
      {children && <div className="actions">{children}</div>}
    </div>
  );
}
