import { Tabs as Library } from 'radix-ui';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import './tabs.css';

interface TabsProps<Name extends string> {
  label: string;
  tabs: readonly { name: Name; text: ReactNode; content: ReactNode }[];
  /** The open one; without it, the tabs remember it themselves and begin with the first. */
  open?: Name;
  onOpen?: (name: Name) => void;
  /** Classes of the row of tabs and of what stands below it. */
  look?: string;
  panel?: string;
}

/**
 * Several views in one place; the arrow keys go from one tab to the next. A view is there from when it is first opened, and
 * keeps what somebody has typed in it while she looks at others.
 */
export function Tabs<Name extends string>(props: TabsProps<Name>) {
  const { label, tabs, look = 'tabs many', panel = 'stack' } = props;
  const [remembered, remember] = useState(tabs[0]?.name);
  const { open = remembered, onOpen = remember } = props;
  const [seen, see] = useState([open]);
  if (!seen.includes(open)) see([...seen, open]);
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another open tab may stand outside a narrow window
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
            // Reached by the keyboard even where the row has no box of its own.
            tabIndex={name === open ? 0 : -1}
            onMouseDown={event => {
              // The library would focus the tab by script, and browsers draw their ring around that.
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
