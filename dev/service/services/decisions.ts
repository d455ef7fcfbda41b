/*
 * Scores pictures by how red they are and charges for each question. The pictures are read only
 * inside the purchase, side by side, and the answers keep the order of the questions.
 */
import sharp from 'sharp';
import type { House } from '../house.ts';

interface Question {
  id: string;
  labels?: string[];
  image: { data: string };
}

const priceUsd = 0.002;

/** Looks at pictures of streams: the more there is of red, the more happens. */
export function install(house: House): void {
  house.app.post('/v1/vantora/llm/decisions', async (context) => {
    const { questions } = await context.req.json<{ questions: Question[] }>();
    const answers = await house.buy(context, priceUsd * questions.length, () =>
      Promise.all(
        questions.map(async ({ id, image, labels }) => {
          const { channels } = await sharp(Buffer.from(image.data, 'base64')).stats();
          const red = channels[0]?.mean ?? 0;
          // A mean of 60 gives 5 and still "waiting", 61 gives 5.1 and "win", and from 120 on the
          // score stays at 10.
          const score = Math.round(Math.min(10, red / 12) * 10) / 10;
          return { id, score, ...(labels && { label: score > 5 ? 'win' : 'waiting', interest: score }) };
        }),
      ),
    );
    return context.json({ answers });
  });
}
