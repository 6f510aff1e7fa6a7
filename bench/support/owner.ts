/** Who registers the shop of a benchmark, and works in it. */
export const owner = { email: 'rosa@shop.co', password: 'secret-1' };
