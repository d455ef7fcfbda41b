import type { House } from '../house.ts';

const priceUsd = 0.01;

/** The model of the app's own agent. It costs, and says nothing: the stand-in agent knows its lines. */
export function install(house: House): void {
  house.app.post('/v1/agent/messages', async (context) =>
    context.json(await house.buy(context, priceUsd, () => ({ role: 'assistant', content: [] }))),
  );
}
