/*
 * Replaces the global fetch with a service in memory. Each request is parsed, added to the array
 * that serveTemplates returns, and answered by the first matching prefix, the test's own answers
 * before the built-in ones. The built-in writes change the caller's templates array in place, so a
 * later list shows what was created, renamed or deleted.
 */
import { vi } from 'vitest';
import type { TemplateItem } from '../store/templateTypes';

export interface ServiceRequest {
  method: string;
  path: string;
  /** What the service is told: the body, or the header of a read. */
  told: { templateDescription?: string; [field: string]: unknown };
}

type Answer = (request: ServiceRequest) => unknown;

/** A template service that lives in the test: `answers` maps "METHOD path" (its start) to what it says. */
export function serveTemplates(templates: Partial<TemplateItem>[], answers: Record<string, Answer> = {}) {
  const requests: ServiceRequest[] = [];
  // The first key that begins the request's name wins, so 'POST stat/' has to stand before 'POST
  // ', which would match it too.
  const own: Record<string, Answer> = {
    'GET metadata/-': () => templates,
    'GET public/metadata': () => [],
    'GET content/': ({ path }) => `<vq-note>${path.slice('content/'.length)}</vq-note>`,
    'GET thumbnail/': () => 'picture',
    'POST stat/': () => ({}),
    'DELETE ': ({ path }) => {
      const place = templates.findIndex(({ guid }) => guid === path);
      if (place >= 0) templates.splice(place, 1);
      return 'OK';
    },
    'PUT ': ({ told }) => {
      const template = templates.find(({ guid }) => guid === told.guid)!;
      return [Object.assign(template, { description: told.templateDescription })];
    },
    'POST ': ({ told }) => {
      // A create told the guid a comes back as "service a", and created_ts lets the sync engine
      // store the answer without another fetch.
      const created = {
        guid: `service ${told.guid}`,
        description: told.templateDescription,
        created_ts: 'now',
      };
      templates.push(created);
      return [created];
    },
  };
  vi.stubGlobal(
    'fetch',
    async (address: string, init: { method: string; body?: string; headers: Record<string, string> }) => {
      const path = decodeURIComponent(address.replace(/^.*\/third\/template\//, ''));
      // A read has no body, so its JSON comes from the header.
      const told = JSON.parse(init.body ?? init.headers['x-vq-template']);
      const request = { method: init.method, path, told };
      requests.push(request);
      const name = `${init.method} ${path}`;
      const answer =
        Object.entries(answers).find(([start]) => name.startsWith(start)) ??
        Object.entries(own).find(([start]) => name.startsWith(start));
      // An answer of null or undefined becomes a 404, just like a request that matches no prefix.
      const said = answer?.[1](request) ?? new Response('', { status: 404 });
      // A promise is passed on untouched, so it has to yield a Response itself.
      if (said instanceof Response || said instanceof Promise) return said;
      return new Response(typeof said === 'string' ? said : JSON.stringify(said));
    },
  );
  return requests;
}

export const refusal = (code: number, limit?: number, status = 403) =>
  new Response(JSON.stringify({ err: 'refused', code, limit }), { status });
