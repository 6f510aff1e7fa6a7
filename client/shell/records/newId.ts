/** Random id. `crypto.randomUUID` does not exist on pages that are served over plain http. */
export const newId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('');
