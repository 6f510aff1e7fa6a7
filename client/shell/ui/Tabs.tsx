import { Tabs as Library } from 'radix-ui';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import './tabs.css';

interface TabsProps<Name extends string> {
  label: string;
  tabs: readonly { name: Name; text: ReactNode; content: ReactNode }[];
  /** The open tab; if undefined, the component keeps the state itself and begins with the first tab. */
  open?: Name;
  onOpen?: (name: Name) => void;
  /** CSS classes of the tab list and of the panels. */
  look?: string;
  panel?: string;
}

/** Tabs with arrow keys. A panel is mounted when it is first opened, and stays mounted to keep the user's input. */
export function Tabs<Name extends string>(props: TabsProps<Name>) {
  const { label, tabs, look = 'tabs many', panel = 'stack' } = props;
  const [remembered, remember] = useState(tabs[0]?.name);
  const { open = remembered, onOpen = remember } = props;
  const [seen, see] = useState([open]);
  if (!seen.includes(open)) see([...seen, open]);
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another open tab may be outside of a narrow window
  useEffect(() => {
    const tab = list.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    if (list.current && tab) list.current.scrollLeft = tab.offsetLeft - list.current.offsetLeft - 16;
  }, [open]);
  return (
    <Library.Root
      className="boxless"
      activationMode="manual"
      value={open ?? ''}
      onValueChange={name => onOpen(name as Name)}
    >
      <Library.List ref={list} className={look} aria-label={label}>
        {tabs.map(({ name, text }) => (
          <Library.Trigger
            key={name}
            value={name}
            // Radix manages the focus through the tab list, which fails if that has no box (`display: contents`).
            tabIndex={name === open ? 0 : -1}
            onMouseDown={event => {
              // Radix would focus the tab by script, and browsers draw the focus ring after that.
              event.preventDefault();
              if (event.button === 0) onOpen(name);
            }}
          >
            {text}
          </Library.Trigger>
        ))}
      </Library.List>
      {tabs
        .filter(({ name }) => seen.includes(name))
        .map(({ name, content }) => (
          <Library.Content
            key={name}
            className={panel}
            value={name}
            forceMount
            hidden={name !== open}
            tabIndex={undefined}
          >
            {content}
          </Library.Content>
        ))}
    </Library.Root>
  );
}
