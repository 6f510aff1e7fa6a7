// Loads only the polyfills that the browser lacks. In the build, all other modules wait for them.
if (!('groupBy' in Map)) await import('./functions.ts');
if (!CSS.supports('selector(:has(a))')) await import('./hasSelector.ts');

export {};
