import type { CreationRequest, CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { expect, test } from 'vitest';
import type { ToolCall } from '../tool.ts';
import { buildMakingTools } from './makingTools.ts';

test('several scripts are one question with one price, and one that is refused does not cost the others', async () => {
  const asked: unknown[] = [];
  const rows: CreationRow[] = [];
  const { tools } = buildMakingTools({
    allowed: async (_project, action, work, credits) => {
      asked.push({ action, credits });
      return work();
    },
    creations: {
      creditsFor: async () => ({ credits: 5 }),
      async generate(_project, request, { id }) {
        const input = request as CreationRequest;
        // A refusal for one prompt has to stay with that prompt: the loop over the scripts must go
        // on to 'Two'.
        if (input.prompt === 'No') throw new Refusal('Not that.');
        rows.push({ id, via: 'tool', input, state: 'waiting', files: [], message: null, need: null, createdAt: 0 });
      },
      list: async () => rows,
    },
    late: { isKnown() {}, isAsked() {}, expect() {} },
    spent() {},
  } as Partial<Parameters<typeof buildMakingTools>[0]> as Parameters<typeof buildMakingTools>[0]);
  const tool = tools.find(({ name }) => name === 'avatar.generateVideo')!;
  const call = { project: '/film', signal: new AbortController().signal } as ToolCall;
  const wish = { script: ['One', 'No', 'Two'], avatar_group_id: 'a', aspect_ratio: '16:9' };
  expect(await tool.use(wish as never, call)).toMatchObject({
    videos: [{ status: 'working' }, { answer: 'Not that.', prompt: 'No' }, { status: 'working' }],
  });
  // One entry proves one question for the whole list. Three scripts at 5 credits make 15, so the
  // script that is refused later still counts in the price that was asked.
  expect(asked).toEqual([{ action: 'make a video with a presenter', credits: 15 }]);
});
