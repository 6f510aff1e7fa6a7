import { useEffect, useRef } from 'react';
import { toastService } from '../notifications.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { addKey, isScanned, MAX_PAUSE_MS, NO_KEYS } from './keySequence.ts';
import { stopEvent } from './stopEvent.ts';
import { type FieldState, readFieldState, restoreField, typeInto } from './typeInto.ts';

const MODIFIERS = ['Shift', 'CapsLock', 'Control', 'Alt', 'AltGraph'];
/** Barcodes have at least six digits. A shorter number may be an amount from a very quick hand. */
const MIN_BARCODE_LENGTH = 6;
/** A number with separators, which no code has. */
const AMOUNT = /^-?\d+[.,][\d.,]*$/;

let keys = NO_KEYS;
/** Field that had the focus at the first of these keys. */
let before: FieldState | undefined;
/** Button on which characters were typed. The next space or Enter on it belongs to them. */
let strayTarget: EventTarget | null = null;
/** Time of the key that ended a code, until the next character. */
let endedAt = Number.NEGATIVE_INFINITY;
let findSearch: (() => HTMLInputElement | undefined) | undefined;

/** Sends codes to a search field, wherever the focus is. `find` returns undefined while a dialog covers the field. */
export function useCodeSearch(find: () => HTMLInputElement | undefined) {
  const latest = useRef(find);
  latest.current = find;
  useEffect(() => {
    findSearch = () => latest.current();
    return () => {
      findSearch = undefined;
    };
  }, []);
}

/**
 * Recognizes the keys of codes: text at the speed of a scanner, and all text that is typed on a button. Returns true
 * for a key that belongs to a code. Such a key never presses or submits anything.
 */
export function guardCodeKey(event: KeyboardEvent): boolean {
  const { key, ctrlKey, altKey, metaKey } = event;
  if (MODIFIERS.includes(key)) return false;
  const isEnd = key === 'Enter' || key === 'Tab';
  // Autofill dispatches events without a key. AltGr sets both `ctrlKey` and `altKey`.
  const isCharacter = key?.length === 1 && ctrlKey === altKey && !metaKey;
  // Passwords are typed as quickly as codes, and in several lines Enter submits nothing.
  const isExempt = (event.target as Element).matches('[type=password], textarea');
  if (isEnd && !isExempt) return readEnd(event);
  if (isCharacter && !isExempt) return readCharacter(event);
  forgetKeys();
  return false;
}

export function forgetKeys() {
  keys = NO_KEYS;
  strayTarget = null;
}

function readCharacter(event: KeyboardEvent): boolean {
  const { key, repeat, timeStamp } = event;
  const target = event.target as HTMLElement;
  const kind = kindOf(target);
  const isFirst = strayTarget !== target && timeStamp - keys.time > MAX_PAUSE_MS;
  if (kind === 'button' && key === ' ' && isFirst) return false;

  const wasCode = isCode(kind);
  keys = addKey(repeat ? NO_KEYS : keys, key, timeStamp);
  if (keys.text === key) before = readFieldState(target);
  strayTarget = null;
  endedAt = Number.NEGATIVE_INFINITY;
  if (kind !== 'button' && !isCode(kind)) return false;
  const place = moveCode(kind);
  if (place === 'nowhere' && isCode(kind) && !wasCode) notifyUnusedCode();
  if (place === 'nowhere' && kind === 'button' && key !== ' ') strayTarget = target;
  // Some browsers search the page for letters that are typed on a button.
  if (place === 'field' || strayTarget) return false;
  stopEvent(event);
  return true;
}

function readEnd(event: KeyboardEvent): boolean {
  const { key, timeStamp } = event;
  const kind = kindOf(event.target as Element);
  const isEnter = key === 'Enter';
  // Many scanners end a code with two keys.
  const isSecondEnd = isEnter && timeStamp - endedAt < MAX_PAUSE_MS;
  keys = addKey(keys, '', timeStamp);
  const isEnd = isCode(kind, { isComplete: true }) || (isEnter && event.target === strayTarget);
  const place = isEnd ? moveCode(kind, { isComplete: true }) : undefined;
  if (isEnd) endedAt = timeStamp;
  if (place === 'nowhere') notifyUnusedCode();
  forgetKeys();
  // In a form, Tab goes on to the next field.
  if (!isEnter && place !== 'search') return false;
  // The field may use Enter itself, for example to select an option.
  if (place === 'field') event.preventDefault();
  else if (isEnd || isSecondEnd) stopEvent(event);
  return isEnd || isSecondEnd;
}

/** What a control does with characters. A list selects the option that begins with them. */
type Kind = 'button' | 'list' | 'number' | 'text';

function kindOf(control: Element): Kind {
  if (control.matches('select, [role=menu], [role=menu] *')) return 'list';
  if (!control.matches('input:not([type=checkbox], [type=radio], [type=file])')) return 'button';
  return control.matches('[inputmode=decimal], [inputmode=numeric]') ? 'number' : 'text';
}

/** True if the keys are those of a scanner. For a complete text in a field, two are enough, unless it is a number. */
function isCode(kind: Kind, { isComplete = false } = {}): boolean {
  if (kind === 'number' && AMOUNT.test(keys.text)) return false;
  // A client is selected by typing her name, perhaps quickly. Codes have digits.
  if (kind === 'list' && !/\d/.test(keys.text)) return false;
  const canBeShort = kind === 'text' || (kind === 'number' && /[a-z]/i.test(keys.text));
  return isScanned(keys, isComplete && canBeShort ? 2 : undefined);
}

/**
 * Moves the code from the focused control to the search. Without a search, it stays in a field for text, and is removed
 * from all other controls, which it would only change by mistake. Returns where it is now.
 */
function moveCode(kind: Kind, { isComplete = false } = {}): 'search' | 'field' | 'nowhere' {
  const { text } = keys;
  const search = findSearch?.();
  const isAmount = kind === 'number' && !(isComplete && text.length >= MIN_BARCODE_LENGTH);
  if (!search && (kind === 'text' || isAmount)) return 'field';
  if (before && before.field !== search) restoreField(before);
  if (!search) return 'nowhere';
  typeInto(search, text);
  search.focus();
  // The next code replaces a complete one.
  search.setSelectionRange(isComplete ? 0 : text.length, text.length);
  return 'search';
}

function notifyUnusedCode() {
  const { t } = currentTexts();
  const advice = t(findSearch ? 'controls.closeToSearch' : 'controls.chooseField');
  toastService.error(t('controls.unusedCode'), advice);
}
