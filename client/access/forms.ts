/*
 * Validation schemas whose error messages are text keys, to be translated where they are shown.
 * Sign-in and registration share the e-mail and password rules, so a five-character password fails
 * in both.
 */
import * as z from 'zod/mini';
import type { TextKey } from '../shell/texts/translator.ts';

/**
 * Returns the key unchanged; its parameter type lets the compiler reject an unknown text key.
 */
const says = (key: TextKey) => key;
const atLeast = (length: number, key: TextKey) => z.string().check(z.minLength(length, says(key)));

const email = z.email(says('validation.emailInvalid'));
const password = atLeast(6, 'validation.passwordMinLength');

export const loginSchema = z.object({ email, password });

export const registerSchema = z
  .object({
    fullName: atLeast(2, 'validation.fullNameMinLength'),
    username: atLeast(3, 'validation.usernameMinLength'),
    companyName: atLeast(2, 'validation.companyNameMinLength'),
    email,
    password,
    confirmPassword: z.string(),
  })
  .check(
    z.refine(values => values.password === values.confirmPassword, {
      path: ['confirmPassword'],
      error: says('validation.passwordsDoNotMatch'),
      // Also while other fields are wrong.
      when: () => true,
    }),
  );
