import { diskRefusal } from '@vantora/system/files/diskRefusal.ts';
import type { Context } from 'hono';

const unexpectedError = 'The app hit an unexpected error.';
const readOnly = 'A file of this project is read-only. Allow changes to it, then try again.';
const longName = 'This name is too long for a file. Choose a shorter one.';

/** `operation` names the failed route in reports: "studio:post-file-mutations". */
export interface RouteFailure {
  operation: string;
  name: string;
  code?: string;
}

/** Errors with a status below 500 are the asker's and a full or locked disk is the person's: they are told. All others are ours, and reported. */
export function routeErrorAnswer(failure: unknown, context: Context): { answer: Response; report?: RouteFailure } {
  const { status, code, name, message } = failure as {
    status?: unknown;
    code?: unknown;
    name?: string;
    message?: string;
  };
  if (Number.isInteger(status) && (status as number) >= 400 && (status as number) < 500)
    return { answer: Response.json({ error: message }, { status: status as number }) };
  if (code === 'ENOSPC' || code === 'EDQUOT')
    return { answer: Response.json({ error: (diskRefusal(failure) as Error).message }, { status: 507 }) };
  if (code === 'ENAMETOOLONG') return { answer: Response.json({ error: longName }, { status: 400 }) };
  const { method, path } = context.req;
  if (method !== 'GET' && (code === 'EACCES' || code === 'EPERM' || code === 'EROFS'))
    return { answer: Response.json({ error: readOnly }, { status: 403 }) };
  const [, part = 'route'] = /\/projects\/[^/]+\/([a-z-]+)(?:\/|$)/.exec(path) ?? [];
  return {
    answer: Response.json({ error: unexpectedError }, { status: 500 }),
    report: {
      operation: `studio:${method.toLowerCase()}-${part}`,
      name: name ?? 'Error',
      ...(typeof code === 'string' && { code }),
    },
  };
}
