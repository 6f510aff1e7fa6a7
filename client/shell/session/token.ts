interface Claims {
  user_id?: number;
  /** From when until when it counts, in seconds. */
  iat?: number;
  exp?: number;
}

/** What a token says of itself. Only the server can tell whether it is true. */
export function readToken(token?: string | null): Claims {
  try {
    const [, claims = ''] = token?.split('.') ?? [];
    return JSON.parse(atob(claims.replaceAll('-', '+').replaceAll('_', '/')));
  } catch {
    return {};
  }
}
