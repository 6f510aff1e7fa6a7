import { ChevronDown } from 'lucide-react';
import { Popover } from 'radix-ui';
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useId,
  useLayoutEffect,
  useRef,
} from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { type CommonFieldProps, Field } from './Field.tsx';
import { type SearchSelectOptions, useSearchSelect } from './useSearchSelect.ts';
import './menu.css';
import './searchSelect.css';

type InputProps = Pick<ComponentProps<'input'>, 'placeholder' | 'disabled' | 'ref' | 'aria-label'>;

interface SearchSelectProps<Item> extends SearchSelectOptions<Item>, CommonFieldProps, InputProps {
  /** Content after the field, such as a button to add a missing option. */
  after?: ReactNode;
}

/** Combobox for long lists: typing filters the options, and only those within reach of the scrolling are rendered. */
export function SearchSelect<Item>(props: SearchSelectProps<Item>) {
  const { items, keyOf, textOf, codesOf, variantsOf, value, onChoose, after, ...field } = props;
  const { t } = useTexts();
  const frame = useRef<HTMLSpanElement>(null);
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const select = useSearchSelect(props);
  const { isOpen, open, close, settle, shown, type, found, end, active, move, choose } = select;

  // The next text replaces a selected item, so that a second code can be scanned.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another item is selected, too
  useLayoutEffect(() => {
    const input = frame.current?.querySelector('input');
    if (!select.isUndecided && input === document.activeElement) input?.select();
  }, [select.isUndecided, shown]);

  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // `guardCodeKey` prevents the default of the Enter that ends a scanned code. The next code replaces this one.
    const isByHand = !event.isDefaultPrevented();
    if (!isByHand) event.currentTarget.select();
    const keys: Record<string, () => void> = {
      ArrowDown: () => move(1),
      ArrowUp: () => move(-1),
      ...(isOpen && { Enter: () => select.take({ isByHand }) }),
    };
    if (event.key === 'Tab' && isOpen) select.take();
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };
  return (
    <Popover.Root open={isOpen} onOpenChange={isNowOpen => !isNowOpen && settle()}>
      <Field {...field}>
        {control => (
          <span className="with-sign">
            <Popover.Anchor asChild>
              <span className="input" ref={frame}>
                <input
                  {...control}
                  role="combobox"
                  aria-expanded={isOpen}
                  aria-controls={`${id}list`}
                  aria-activedescendant={isOpen && active ? id + keyOf(active) : undefined}
                  aria-autocomplete="list"
                  // For `openUndecidedField`.
                  data-undecided={select.isUndecided || undefined}
                  // For `guardCodeKey`: no code can select an option.
                  data-names={!codesOf || undefined}
                  autoComplete="off"
                  value={shown}
                  onChange={event => {
                    // Results of a new search are shown from the top.
                    list.current?.scrollTo(0, 0);
                    type(event.target.value);
                  }}
                  onFocus={event => event.target.select()}
                  onClick={open}
                  onKeyDown={press}
                  onBlur={settle}
                />
                <ChevronDown aria-hidden />
              </span>
            </Popover.Anchor>
            {after}
          </span>
        )}
      </Field>
      <Popover.Portal>
        <Popover.Content
          ref={list}
          className="menu found"
          aria-label={field['aria-label'] ?? field.label}
          align="start"
          sideOffset={4}
          // The focus stays in the field, so that the user can go on typing.
          onOpenAutoFocus={event => event.preventDefault()}
          onCloseAutoFocus={event => event.preventDefault()}
          onMouseDown={event => event.preventDefault()}
          onEscapeKeyDown={event => {
            event.preventDefault();
            close();
          }}
          onInteractOutside={event => {
            if (frame.current?.contains(event.target as Node)) event.preventDefault();
          }}
        >
          <div role="listbox" id={`${id}list`} aria-label={field.label}>
            {found.map(({ item, variantText }) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the keys belong to the field, which has the focus
              <div
                key={keyOf(item)}
                id={id + keyOf(item)}
                role="option"
                tabIndex={-1}
                className="button quiet"
                aria-selected={item === active}
                data-highlighted={item === active ? '' : undefined}
                ref={item === active ? showWhole : undefined}
                onClick={() => choose(item)}
              >
                {textOf(item)}
                {variantText && ` · ${variantText}`}
              </div>
            ))}
          </div>
          {select.hasNoMatch && <p className="note">{t('controls.nothingFound')}</p>}
          {end}
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

const showWhole = (option: HTMLElement | null) => option?.scrollIntoView({ block: 'nearest' });
