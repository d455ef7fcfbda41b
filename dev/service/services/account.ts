/*
 * Answers who is signed in and which workspaces they have, taking both from the account that the
 * request belongs to.
 */
import type { House } from '../house.ts';

/** Who is signed in. */
export function install({ app, account }: House): void {
  app.get('/v1/oauth/userinfo', (context) => {
    const { id, email, name, staff, username, space } = account(context);
    return context.json({ sub: id, email, name, username, space, staff });
  });

  // The two flags come after the spread, so they are true whatever the space itself says.
  app.get('/v3/vantora/workspaces', (context) =>
    context.json({
      workspaces: account(context).spaces.map((space) => ({ ...space, can_create_review: true, storyboards: true })),
    }),
  );

  app.post('/api/desktop/seen', (context) => {
    account(context);
    return context.body(null, 204);
  });
}
