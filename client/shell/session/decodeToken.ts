interface Claims {
  user_id?: number;
  /** Start and end of the validity, in seconds. */
  iat?: number;
  exp?: number;
}

/** Decodes the claims of a token without verifying them, which only the server can do. */
export function decodeToken(token?: string | null): Claims {
  try {
    const [, claims = ''] = token?.split('.') ?? [];
    return JSON.parse(atob(claims.replaceAll('-', '+').replaceAll('_', '/')));
  } catch {
    return {};
  }
}
