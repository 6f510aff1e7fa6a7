/** Owner of the benchmark's shop, as which all requests are sent. */
export const owner = { email: 'rosa@shop.co', password: 'secret-1' };
