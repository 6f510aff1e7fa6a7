import { Router } from 'express';

/** The subjects that have no routes yet. With its first route, each moves to a file of its own. */

// These ask for a sign-in route by route.
export const reportRoutes = Router();
