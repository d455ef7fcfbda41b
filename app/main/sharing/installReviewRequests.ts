import type { Host } from '../host.ts';

/**
 * Requests that answer reviewers' comments: where these point goes along, and what the agent has done is told on the
 * review page. The code for it is read with the first such request.
 */
export function installReviewRequests(host: Host): void {
  const { joints } = host;
  joints.hear('request', async (request) => {
    const rows = (request.sent?.rows ?? []).flatMap(({ review }) => review ?? []);
    if (!rows.length) return undefined;
    const { addReviewers } = await import('./addReviewers.ts');
    return addReviewers(host, request, rows);
  });
  joints.hear('job', ({ endedAt, projectPath, reviewCompletions = {}, reviewResults = {} }) => {
    const isDue = endedAt && Object.keys(reviewResults).some((id) => !(id in reviewCompletions));
    if (isDue) void import('./feedService.ts').then(({ feedsOf }) => feedsOf(host).completeJobs(projectPath));
  });
}
