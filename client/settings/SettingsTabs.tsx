import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import './settings.css';

interface SettingsTabsProps<Name extends string> {
  label: string;
  tabs: readonly { name: Name; text: string; content: ReactNode }[];
  /** The open one; without it, the tabs remember it themselves and begin with the first. */
  open?: Name;
  onOpen?: (name: Name) => void;
}

/** Several screens in one place. Only the open one is there. */
export function SettingsTabs<Name extends string>(props: SettingsTabsProps<Name>) {
  const { label, tabs } = props;
  const [remembered, remember] = useState(tabs[0]?.name);
  const { open = remembered, onOpen = remember } = props;
  const shown = tabs.find(({ name }) => name === open);
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another open tab may stand outside a narrow window
  useEffect(() => {
    const tab = list.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    if (list.current && tab) list.current.scrollLeft = tab.offsetLeft - list.current.offsetLeft - 16;
  }, [open]);
  return (
    <>
      <div ref={list} className="tabs many" role="tablist" aria-label={label}>
        {tabs.map(({ name, text }) => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={name === open}
            onClick={() => onOpen(name)}
            onKeyDown={moveFocus}
          >
            {text}
          </button>
        ))}
      </div>
      <div className="tab-panel" role="tabpanel" aria-label={shown?.text}>
        {shown?.content}
      </div>
    </>
  );
}

function moveFocus({ key, currentTarget }: KeyboardEvent) {
  const { nextElementSibling, previousElementSibling } = currentTarget;
  const next = { ArrowRight: nextElementSibling, ArrowLeft: previousElementSibling }[key];
  if (next instanceof HTMLElement) next.focus();
}
