import type { House } from '../house.ts';

const planUsd = 50;

/** Who is signed in, what the plan holds and what was spent. */
export function install({ app, account, ledger }: House): void {
  app.get('/v1/oauth/userinfo', (context) => {
    const { id, email, name, username, space } = account(context);
    return context.json({ sub: id, email, name, username, space });
  });

  app.post('/api/desktop/seen', (context) => {
    account(context);
    return context.body(null, 204);
  });

  app.get('/v1/payment/vantora/subscription', (context) => {
    const { id } = account(context);
    const left = Math.max(0, planUsd - ledger.spentBy(id));
    return context.json({ subscription: { plan: 'studio', status: 'active', left_usd: left }, can_manage: false });
  });

  app.get('/v1/payment/vantora/usage', (context) => {
    const { id } = account(context);
    const items = ledger
      .list()
      .filter(({ accountId }) => accountId === id)
      .map(({ key, item, usd, at }) => ({ id: key, item, usd, at }));
    return context.json({ as_of: Date.now(), window: null, scope: 'account', items, next_cursor: null });
  });
}
