/*
 * Throws errors with a status or a code from a Hono route and checks the answer and the report
 * that `routeErrorAnswer` makes of them. A 404 keeps its message, while the message of a 503 is
 * withheld and the failure reported.
 */
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { routeErrorAnswer, type RouteFailure } from './routeErrors.ts';

test.each([
  { thrown: { status: 404, message: 'No such film.' }, status: 404, error: 'No such film.' },
  { thrown: { status: 503, message: 'secret' }, status: 500, operation: 'studio:post-file-mutations' },
  { thrown: { code: 'ENAMETOOLONG' }, status: 400, error: 'This name is too long for a file. Choose a shorter one.' },
  { thrown: { code: 'EIO' }, status: 500, operation: 'studio:post-file-mutations' },
])(
  '$thrown is answered with $status',
  async ({ thrown, status, error = 'The app hit an unexpected error.', operation }) => {
    // Stays undefined when nothing is reported. The operation is named by method and route part,
    // without the project `film` or the trailing `split`.
    let told: RouteFailure | undefined;
    const routes = new Hono().post('/api/projects/:id/*', () => {
      throw Object.assign(new Error(), thrown);
    });
    routes.onError((failure, context) => {
      const { answer, report } = routeErrorAnswer(failure, context);
      told = report;
      return answer;
    });
    const answer = await routes.request('/api/projects/film/file-mutations/split', { method: 'POST' });
    expect([answer.status, await answer.json(), told?.operation]).toEqual([status, { error }, operation]);
  },
);
