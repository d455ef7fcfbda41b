import type { Answers, QuestionItem } from './question.ts';

type Asked = Pick<QuestionItem, 'id' | 'question'>;

const markerOf = ({ question }: Pick<Asked, 'question'>) => `${question}\n`;

/** Answers as a message, for an agent that has asked and not waited. */
export const answerWords = (items: readonly Asked[], answers: Answers): string =>
  items.map((item) => markerOf(item) + answers[item.id]!.join(', ')).join('\n\n');

/** Which questions such a message answers, and with what words. */
export function answersInWords<Item extends Asked>(items: readonly Item[], words: string) {
  let from = 0;
  return items.flatMap((item, index) => {
    const at = words.indexOf(markerOf(item), from);
    if (at < 0) return [];
    const start = at + markerOf(item).length;
    const later = items.slice(index + 1).map((next) => words.indexOf(markerOf(next), start));
    from = Math.min(words.length, ...later.filter((place) => place >= 0));
    return [{ item, answer: words.slice(start, from).trimEnd() }];
  });
}
