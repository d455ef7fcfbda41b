import type { ChatHost } from '../frame/hosts/hosts.ts';
import { flagAnswer } from '../frame/flags.ts';

const addressOf = (value: unknown) => (typeof value === 'string' && value.startsWith('https:') ? value : undefined);

/** The examples that the maker offers just now: a new film can follow one of them. */
export const referenceExamples: ChatHost['referenceExamples'] = {
  list: () =>
    flagAnswer().referenceExamples.map(({ id, name, reference, referencePoster }) => {
      const [clip, still] = [addressOf(reference), addressOf(referencePoster)];
      return { id, name, ...(clip && { clip }), ...(still && { still }) };
    }),
  async bring(project, id) {
    const { name, template } = await desktop.assets.importViralReference(project, id);
    return { video: name, ...(template && { template: `templates/${template}` }) };
  },
};
