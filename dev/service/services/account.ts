import type { House } from '../house.ts';

/** Who is signed in. */
export function install({ app, account }: House): void {
  app.get('/v1/oauth/userinfo', (context) => {
    const { id, email, name, username, space } = account(context);
    return context.json({ sub: id, email, name, username, space });
  });

  app.post('/api/desktop/seen', (context) => {
    account(context);
    return context.body(null, 204);
  });
}
