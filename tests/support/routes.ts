import { Router } from 'express';

export interface Route {
  method: string;
  /** Full path with parameters, as in "/api/products/:id". */
  path: string;
}

interface KnownRoute extends Route {
  /** Function names of its middleware and its handler. */
  steps: string[];
}

interface Layer {
  handle: { stack?: unknown[] };
  route?: { path: unknown; methods: Record<string, boolean>; stack: { handle: { name: string } }[] };
}

/**
 * Mount paths of routers, recorded by wrapping `Router.use`, because Express does not expose them. Import this module
 * before the server.
 */
const mounts = new WeakMap<Layer, string>();
const { use } = Router.prototype;
Router.prototype.use = function (this: { stack: Layer[] }, ...given: unknown[]) {
  const known = this.stack.length;
  const result = use.apply(this, given);
  const [path] = given;
  for (const layer of this.stack.slice(known)) mounts.set(layer, typeof path === 'string' ? path : '');
  return result;
};

/** All routes of a router, including those of nested routers. */
export function routesOf({ stack = [] }: { stack?: unknown[] }, base = ''): KnownRoute[] {
  return (stack as Layer[]).flatMap(layer => {
    const { route, handle } = layer;
    if (!route) return routesOf(handle, base + (mounts.get(layer) ?? '').replace(/\/$/, ''));
    if (typeof route.path !== 'string') return [];
    const path = base + route.path;
    const steps = route.stack.map(({ handle }) => handle.name);
    return Object.keys(route.methods).map(method => ({ method: method.toUpperCase(), path, steps }));
  });
}
