/** The texts of the screens behind the sign-in. */
export * from './administration.ts';
export * from './analyses.ts';
export * from './catalog.ts';
export * from './connections.ts';
export * from './device.ts';
export * from './frame.ts';
export * from './invoicing.ts';
export * from './modals.ts';
export * from './operations.ts';
export * from './orders.ts';
export * from './queryFilter.ts';
export * from './refusals.ts';
export * from './reports.ts';
export * from './sale.ts';
export * from './serverWords.ts';
export * from './settings.ts';
