/**
 * Answers prompts about a film's style by fixed rules, in place of a language model. `readStyle`
 * tells the task from the opening words of the prompt, and `between` cuts out the block it needs,
 * which must stand on lines of its own between its tags. The tasks follow one another: claims are
 * found in the pages, amended from the chat, judged by their evidence, and written out as files.
 */
const between = (text: string, tag: string) => new RegExp(`<${tag}>\\n([^]*?)\\n</${tag}>`).exec(text)?.[1] ?? '';

interface Claim {
  id: string;
  rule: string;
  params: string;
  evidence: string[];
}

/** A model that takes the style of a film: it finds colours and fonts in its pages. Nothing for any other question. */
export function readStyle(prompt: string): string | undefined {
  if (prompt.startsWith('Write the first ledger')) return JSON.stringify({ claims: findClaims(prompt) });
  if (prompt.startsWith('This is part')) {
    // Takes the first line by the person. "12| person: slower" leads to an update of the claim
    // "tempo" with the evidence "L12"; without such a line `ops` stays empty.
    const line = /^(\d+)\| person: (.*)/m.exec(between(prompt, 'chat'));
    const fields = { why: `The person asked: ${line?.[2]}`, evidence: [`L${line?.[1]}`] };
    return `Here it is.\n\`\`\`json\n${JSON.stringify({
      analysis: 'They like it quiet.',
      ops: line ? [{ op: 'update', id: 'tempo', fields }] : [],
    })}\n\`\`\``;
  }
  if (prompt.startsWith('Judge each claim')) {
    // Collects the references that the prompt marks as not found. A claim is dropped only if all
    // its evidence is among them, so one good reference keeps it.
    const wrong = [...prompt.matchAll(/^\[(.+)\] (?:file not found|no such|unresolvable)/gm)].map(([, found]) => found);
    const verdicts = (JSON.parse(between(prompt, 'claims')) as Claim[]).map(({ evidence, id }) => ({
      id,
      verdict: evidence.every((one) => wrong.includes(one)) ? 'drop' : 'keep',
    }));
    return JSON.stringify({ verdicts });
  }
  if (!prompt.startsWith('Write the files of this style')) return undefined;
  const claims = JSON.parse(between(prompt, 'claims')) as Claim[];
  const rules = claims.map(({ params, rule }) => `- ${rule}: ${params}`);
  return [
    `<file path="template.md">\n# The look\n\n${rules.join('\n')}\n</file>`,
    '<file path="parts/title.html">\n<h1 class="title">Words</h1>\n</file>',
  ].join('\n');
}

function findClaims(prompt: string): object[] {
  const lines = between(prompt, 'project').split('\n');
  let file = '';
  const seen = new Set<string>();
  const found = lines.flatMap((line) => {
    // A heading such as "=== index.html ===" sets the file for the numbered lines after it, until
    // the next heading.
    file = /^=== (\S+) ===$/.exec(line)?.[1] ?? file;
    const [, at, text = ''] = /^ *(\d+)\| (.*)/.exec(line) ?? [];
    const value = /#[\da-f]{6}\b|font-family:[^;}]+/i.exec(text)?.[0];
    // A value counts once, where it first appears, and after six values the rest are passed over.
    // Only the first match of a line is looked at.
    if (!value || seen.has(value) || seen.size > 5) return [];
    seen.add(value);
    const isFont = value.startsWith('font');
    return claim(`look-${seen.size}`, isFont ? 'type' : 'colour', value, [`${file}:${at}`]);
  });
  return [
    ...found,
    ...claim('tempo', 'tempo', 'opens on a title, closes on the name', ['index.html:1-3']),
    ...claim('made-up', 'motion', 'confetti', ['.env:1']),
  ];
}

/**
 * Gives a list of one, so that it fits both `flatMap` and the spread in `findClaims`.
 */
const claim = (id: string, area: string, params: string, evidence: string[]) => [
  {
    ...{ id, area, params, evidence, rule: `Take this ${area}`, beats: [], why: '' },
    ...{ tier: 'core', core_reason: 'recurs', status: 'active' },
  },
];
