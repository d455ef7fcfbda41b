import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import { type ModelApi, type ModelCall, picturesOf } from './modelApis.ts';

const mostKept = 500;
const kept = z.object({ refused: z.array(z.object({ model: z.string(), sha256: z.string() })) });

/** Pictures that a model's service will not see. Each call holds its whole conversation, so one of them would end it for good. */
export function createRefusedPictures(file: string) {
  let reading: Promise<z.infer<typeof kept>['refused']> | undefined;
  const all = () =>
    (reading ??= readJsonOr(file, { refused: [] }).then(
      (value) => kept.safeParse(value).data?.refused ?? [],
      () => [],
    ));
  const modelOf = ({ model }: ModelCall) => String(model);

  return {
    /** Takes those that are known out of the call. */
    async removeFrom(api: ModelApi, call: ModelCall): Promise<void> {
      const known = new Set((await all()).flatMap(({ model, sha256 }) => (model === modelOf(call) ? [sha256] : [])));
      if (known.size === 0) return;
      for (const { data, replace } of picturesOf(api, call)) if (known.has(contentHash(data))) replace();
    },
    /** Whether the call has a picture there. */
    async add(api: ModelApi, call: ModelCall, place: string): Promise<boolean> {
      const picture = [...picturesOf(api, call)].find(({ at }) => place === at || place.startsWith(`${at}.`));
      if (!picture) return false;
      const one = { model: modelOf(call), sha256: contentHash(picture.data) };
      const others = (await all()).filter(({ model, sha256 }) => model !== one.model || sha256 !== one.sha256);
      const refused = [...others, one].slice(-mostKept);
      reading = Promise.resolve(refused);
      await writeJson(file, { refused }).catch((failure: unknown) => noteError(failure, 'refusedPictures'));
      return true;
    },
  };
}
