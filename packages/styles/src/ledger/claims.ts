import { type Fields, fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';

/** The words that a claim may use. The prompts teach them to the model. */
export const claimWords = {
  tier: ['core', 'principle', 'detail'],
  area: ['colour', 'type', 'layout', 'motion', 'pictures', 'sound', 'tempo'],
  status: ['active', 'superseded'],
  core_reason: ['recurs', 'carries-the-look'],
} as const;

type Word<Name extends keyof typeof claimWords> = (typeof claimWords)[Name][number];

/** What is said of a look: a rule, and how it is carried out. */
export interface ClaimBody {
  rule: string;
  /** The values that make the rule concrete. */
  params: string;
  /** The order within a scene; `t` is a share of it. */
  beats: { t: number; do: string }[];
  why: string;
}

export interface StyleClaim extends ClaimBody {
  id: string;
  tier: Word<'tier'>;
  /** Only of the core. */
  core_reason: Word<'core_reason'> | '';
  area: Word<'area'>;
  /** A later claim has taken the place of a superseded one. */
  status: Word<'status'>;
  /** Lines of the project or of its chats, and pictures of these. */
  evidence: string[];
}

export type Ledger = ReadonlyMap<string, StyleClaim>;

const needed = ['id', 'rule', 'params', 'why', 'tier', 'area', 'status', 'evidence'] as const;
const fieldNames = new Set<string>([...needed, 'beats', 'core_reason']);

const isWord = (name: keyof typeof claimWords, value: unknown) =>
  (claimWords[name] as readonly unknown[]).includes(value);
const isBeat = (beat: unknown) => {
  const { t, do: does } = fieldsOf(beat) ?? {};
  return typeof t === 'number' && typeof does === 'string' && does !== '';
};

/** What is wrong with a claim; nothing is with a good one. */
export function checkClaim(claim: Fields): string[] {
  const { beats = [], evidence, tier } = claim;
  const wrongWord = (name: keyof typeof claimWords) =>
    isWord(name, claim[name]) ? [] : [`${name} ${JSON.stringify(claim[name])}`];
  return [
    ...needed.filter((name) => !(name in claim)).map((name) => `missing ${name}`),
    ...(Array.isArray(beats) && beats.every(isBeat) ? [] : ['beats must be [{t: number, do: text}]']),
    ...wrongWord('tier'),
    ...wrongWord('area'),
    ...wrongWord('status'),
    ...(tier === 'core' ? wrongWord('core_reason') : []),
    ...(Array.isArray(evidence) && evidence.length > 0 ? [] : ['no evidence']),
  ];
}

type Applied = { problems: string[] } | { set: StyleClaim } | { remove: string };

/** One change of the ledger, as a model proposes it. */
export function applyLedgerOp(claims: Ledger, op: Fields): Applied {
  const id = textOf(op.id);
  switch (op.op) {
    case 'add': {
      const claim = tidied({ status: 'active', ...fieldsOf(op.claim) });
      const problems = [...checkClaim(claim), ...(claims.has(textOf(claim.id)) ? ['id exists'] : [])];
      return problems.length ? { problems } : { set: claim as unknown as StyleClaim };
    }
    case 'remove':
      return claims.has(id) ? { remove: id } : { problems: ['unknown id'] };
    case 'update': {
      const before = claims.get(id);
      if (!before) return { problems: ['unknown id'] };
      const changes = Object.entries(fieldsOf(op.fields) ?? {}).filter(
        ([name]) => fieldNames.has(name) && name !== 'id',
      );
      const claim = tidied({ ...before, ...Object.fromEntries(changes) });
      const problems = checkClaim(claim);
      return problems.length ? { problems } : { set: claim as unknown as StyleClaim };
    }
    default:
      return { problems: ['unknown op'] };
  }
}

/** Each change is made to what those before it have left. */
export function applyLedgerOps(claims: Ledger, ops: readonly Fields[]) {
  const ledger = new Map(claims);
  const rejected: { op: Fields; problems: string[] }[] = [];
  for (const op of ops) {
    const applied = applyLedgerOp(ledger, op);
    if ('problems' in applied) rejected.push({ op, ...applied });
    else if ('remove' in applied) ledger.delete(applied.remove);
    else ledger.set(applied.set.id, applied.set);
  }
  return { ledger, rejected };
}

/** Only fields that a claim has, and texts where texts belong. */
function tidied(claim: Fields): Fields {
  const { beats, core_reason = '', evidence } = claim;
  const texts = ['id', 'rule', 'params', 'why'].flatMap((name) =>
    typeof claim[name] === 'string' ? [[name, claim[name].trim()]] : [],
  );
  const words = ['tier', 'area', 'status'].flatMap((name) => (name in claim ? [[name, claim[name]]] : []));
  return {
    ...(Object.fromEntries([...texts, ...words]) as Fields),
    core_reason,
    beats:
      Array.isArray(beats) && beats.every(isBeat)
        ? listOf(beats).map(({ t, do: does }) => ({ t, do: does }))
        : (beats ?? []),
    ...('evidence' in claim && {
      evidence: Array.isArray(evidence) ? evidence.filter((one) => typeof one === 'string') : [],
    }),
  };
}

/** A claim as a judge has written it anew; nothing where that is no whole one. */
export function readClaimBody(value: unknown): ClaimBody | undefined {
  const { rule, params, why, beats } = fieldsOf(value) ?? {};
  const isText = (text: unknown): text is string => typeof text === 'string';
  if (!isText(rule) || !rule.trim() || !isText(params) || !isText(why) || !Array.isArray(beats)) return undefined;
  const read = beats.map((beat) => {
    const { t, do: does } = fieldsOf(beat) ?? {};
    return typeof t === 'number' && t >= 0 && t <= 1 && isText(does) && does.trim() ? { t, do: does } : undefined;
  });
  return read.includes(undefined) ? undefined : { rule, params, beats: read as ClaimBody['beats'], why };
}
