/** Whoever is signed in, as `authenticate` finds it out anew for each request. */
export interface RequestUser {
  user_id: number;
  /** The company that the user belongs to now. Nothing belongs to company 0, which stands for none. */
  company_id: number;
  /** The roles that the user had at the sign-in and still has, by the names that they have now, in lower case. */
  roles: string[];
}
