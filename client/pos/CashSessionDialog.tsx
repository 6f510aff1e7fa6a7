/*
 * Holds the two dialogs that open and close the cash session of a terminal. Both keep the typed
 * amounts as text in `useAmounts`, under one string key per field, and convert them to numbers
 * only for checking, display and sending. Opening asks for one amount per register, closing for
 * one per payment method of the session. A field left empty has a meaning in both: zero when
 * opening, the net sales when closing. Submitting checks the fields first and sends the request
 * only if all can be read.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { readAmount, writeAmount } from '../shell/amounts.ts';
import { request } from '../shell/api.ts';
import { useSettings } from '../shell/companySettings.ts';
import { formatMoney } from '../shell/formatting.ts';
import { useChange } from '../shell/lists.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { AmountField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { Notice } from '../shell/ui/Signs.tsx';
import type { SessionMethod, SessionSummary } from './register.ts';

/**
 * The first entry is also the base of the request addresses below, so changing it changes where
 * the sessions are opened and closed.
 */
const REFRESHES = ['/pos-cash/sessions'];

interface RegisterRow {
  register_id: number;
  register_code: string | null;
  register_name: string;
  payment_method_id: number;
  payment_method_name: string;
  payment_method_type: string;
}

/** What was typed for each line, and whether all of it can be read. */
function useAmounts() {
  const { t } = useTexts();
  // Text rather than numbers, so that an unfinished or unreadable entry stays in its field as
  // typed.
  const [typed, setTyped] = useState<Record<string, string>>({});
  // False until the first submission, so no error appears during the first typing. It is not
  // reset, so afterwards the errors follow each keystroke.
  const [isChecked, setChecked] = useState(false);
  // Only an empty field takes `missing`. With `missing` 250, an empty field gives 250, but a typed
  // "0" is a non-empty string and goes through `readAmount`. Undefined means that the text cannot
  // be read.
  const read = (key: string, missing: number) => (typed[key] ? readAmount(typed[key]) : missing);
  return {
    read,
    /** True when everything can be stored; what cannot be read is shown under its field. */
    check(keys: readonly string[]) {
      setChecked(true);
      // The 0 stands for an empty field here, so empty fields pass and only unreadable text fails.
      return keys.every(key => read(key, 0) !== undefined);
    },
    // Properties to spread into an `AmountField`; the key must be the one given to `check` and
    // `read`, or the error and the sent amount would belong to another field.
    fieldOf: (key: string) => ({
      value: typed[key] ?? '',
      onChange: (event: { target: { value: string } }) => setTyped({ ...typed, [key]: event.target.value }),
      error: isChecked && read(key, 0) === undefined ? t('controls.badAmount') : undefined,
    }),
  };
}

/** Begins a turn at the counter with what lies in each drawer. */
export function OpenRegisterDialog({ terminalId, onClose }: { terminalId: string; onClose: () => void }) {
  const { t } = useTexts();
  const amounts = useAmounts();
  const [description, setDescription] = useState('');
  const registers = useQuery({
    queryKey: ['/pos-cash/registers', terminalId],
    // The rows come one per payment method and are grouped into registers. The key is the code, or
    // the name if the code is null or empty, so registers without a code are told apart by name
    // alone. Groups keep the order in which they first occur.
    queryFn: async () => {
      const rows = (await request<RegisterRow[]>(`/pos-cash/registers?terminal_id=${terminalId}`)).data;
      return [...Map.groupBy(rows, row => row.register_code || row.register_name).entries()];
    },
    gcTime: 0,
  });
  const opening = useChange({
    change: () => {
      // The cash of a drawer belongs to its first method that takes cash.
      const methods = registers.data?.map(([key, rows]) => {
        // Falls back to the first method if none takes cash. For a register with card (id 3) and
        // cash (id 7) and 100 typed, the single entry sent is method 7 with 100; the card method
        // is not sent.
        const cash = rows.find(row => row.payment_method_type === 'CASH') ?? rows[0];
        return { payment_method_id: cash?.payment_method_id, opening_amount: amounts.read(key, 0) };
      });
      const body = { terminal_id: Number(terminalId), methods, opening_description: description };
      return request(`${REFRESHES[0]}/open`, { method: 'POST', body });
    },
    refreshes: REFRESHES,
    done: t('register.opened'),
    onDone: onClose,
  });
  // Empty while the registers load or if there are none. Submitting tests the length separately,
  // because `check` would accept an empty list and a session would be opened without methods.
  const keys = registers.data?.map(([key]) => key) ?? [];

  return (
    <FormDialog
      title={t('register.open')}
      note={t('register.openNote')}
      submit={t('register.open')}
      record={registers}
      isBusy={opening.isPending}
      onSubmit={() => keys.length > 0 && amounts.check(keys) && opening.mutate(undefined)}
      onClose={onClose}
    >
      {keys.length === 0 && <Notice tone="warn">{t('register.none')}</Notice>}
      {registers.data?.map(([key, rows]) => (
        <AmountField
          key={key}
          isWhole
          label={`${rows[0]?.register_name} · ${t('register.base')}`}
          note={rows.map(row => row.payment_method_name).join(', ')}
          {...amounts.fieldOf(key)}
        />
      ))}
      <TextField
        isWhole
        label={t('register.description')}
        placeholder={t('register.descriptionPlaceholder')}
        value={description}
        onChange={event => setDescription(event.target.value)}
      />
    </FormDialog>
  );
}

/** Ends the turn: what was counted stands beside what was sold. */
export function CloseRegisterDialog({ summary, onClose }: { summary: SessionSummary; onClose: () => void }) {
  const { t } = useTexts();
  const { currency } = useSettings();
  const amounts = useAmounts();
  const [description, setDescription] = useState('');
  const { session, methods } = summary;
  const keyOf = (method: SessionMethod) => String(method.session_method_id);
  // An empty field confirms the net sales, which the field shows as its placeholder. Zero has to
  // be typed.
  const countedOf = (method: SessionMethod) => amounts.read(keyOf(method), method.net_sales_amount);
  const closing = useChange({
    change: () => {
      const counted = methods.map(method => ({
        session_method_id: method.session_method_id,
        real_amount: countedOf(method),
      }));
      // Built after `check` has passed, so each `real_amount` is a number by then.
      const body = { methods: counted, closing_description: description };
      return request(`${REFRESHES[0]}/${session?.session_id}/close`, { method: 'POST', body });
    },
    refreshes: REFRESHES,
    done: t('register.closed'),
    onDone: onClose,
  });

  return (
    <FormDialog
      title={t('register.close')}
      note={t('register.closeNote')}
      submit={t('register.close')}
      isBusy={closing.isPending}
      onSubmit={() => amounts.check(methods.map(keyOf)) && closing.mutate(undefined)}
      onClose={onClose}
    >
      {methods.map(method => {
        // Updated while typing. With net sales of 250, typing 240 shows -10, an empty field shows
        // 0, and unreadable text counts as 0 and shows -250.
        const difference = (countedOf(method) ?? 0) - method.net_sales_amount;
        const facts = [
          `${t('register.base')} ${formatMoney(method.opening_amount, currency)}`,
          `${t('register.sold')} ${formatMoney(method.net_sales_amount, currency)}`,
          `${t('register.difference')} ${formatMoney(difference, currency)}`,
        ];
        return (
          <AmountField
            key={method.session_method_id}
            isWhole
            label={`${method.register_name} · ${method.payment_method_name}`}
            note={facts.join(' · ')}
            {...amounts.fieldOf(keyOf(method))}
            placeholder={writeAmount(method.net_sales_amount)}
          />
        );
      })}
      <TextField
        isWhole
        label={t('register.remark')}
        value={description}
        onChange={event => setDescription(event.target.value)}
      />
    </FormDialog>
  );
}
