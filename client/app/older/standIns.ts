// A browser fetches only what it lacks. In the built client, all that follows waits for it.
if (!('groupBy' in Map)) await import('./functions.ts');
if (!CSS.supports('selector(:has(a))')) await import('./hasSelector.ts');

export {};
