import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import './cardHead.css';

interface CardHeadProps {
  title: string;
  note?: ReactNode;
  /** The note waits for a wide window. */
  hasSpareNote?: boolean;
  /** Another card heads the screen. */
  isPart?: boolean;
  className?: string;
  /** Search and filters. */
  tools?: ReactNode;
  /** What can be done here. */
  children?: ReactNode;
}

/** The heading of a card. */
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
