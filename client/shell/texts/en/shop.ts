/** The texts of the screens behind the sign-in. */
export * from './catalog.ts';
export * from './frame.ts';
export * from './modals.ts';
export * from './operations.ts';
export * from './sale.ts';
