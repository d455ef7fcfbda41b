import type { House } from '../house.ts';
import { readStyle } from '../styleReader.ts';

const priceUsd = 0.02;

/** The model that reads pictures, and films for their style. It counts pictures, and needs two replies for that, as if the first had run out of room. */
export function install(house: House): void {
  house.app.post('/v1/messages', async (context) => {
    const { messages } = await context.req.json<{
      messages: [{ content: { type: string; text?: string }[] }, ...object[]];
    }>();
    const style = readStyle(messages[0].content[0]?.text ?? '');
    if (style !== undefined) {
      const answer = { content: [{ type: 'text', text: style }], stop_reason: 'end_turn' };
      return context.json(await house.buy(context, priceUsd, () => answer));
    }
    const pictures = messages[0].content.filter(({ type }) => type === 'image').length;
    const [text, reason] = messages.length === 1 ? ['Pictures: ', 'max_tokens'] : [String(pictures), 'end_turn'];
    return context.json(
      await house.buy(context, priceUsd, () => ({ content: [{ type: 'text', text }], stop_reason: reason })),
    );
  });
}
