import { useEffect, useRef } from 'react';
import { type DefaultValues, type FieldValues, useForm } from 'react-hook-form';
import { changesOf } from './recordValues.ts';

/**
 * A form for something that is stored. What was read stands apart from what somebody has changed: read again, it shows in
 * those fields alone that nobody has touched.
 */
export function useStoredForm<Values extends FieldValues>(empty: Values, stored: Values | undefined) {
  const form = useForm<Values>({ defaultValues: empty as DefaultValues<Values> });
  const read = useRef(empty);
  useEffect(() => {
    if (!stored) return;
    form.setValues({ ...stored, ...changesOf(form.getValues(), read.current) });
    read.current = stored;
  });
  return form;
}
