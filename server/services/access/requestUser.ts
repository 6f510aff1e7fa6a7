/** The signed-in user. `authenticate` reads it from the database for each request. */
export interface RequestUser {
  user_id: number;
  /** Current company, or 0 for a user without one. No record belongs to company 0. */
  company_id: number;
  /** Roles from the sign-in that the user still has, by their current names in lower case. */
  roles: string[];
}
