/*
 * Reads the visible spec of a kit into plain lists that the sections can draw without further
 * checks. Names are resolved to CSS here, and one theme is built for all the component specimens.
 * Entries whose value or name is not text are dropped, apart from rules, which come from the kit's
 * document and are all kept.
 */
import type { BrandKit, BrandRule } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { visibleSpec } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import { componentSpecimen, specimenTheme, type Specimen } from './componentSpecimen.ts';

export interface Swatch {
  name: string;
  css: string;
}

export interface KitComponent {
  name: string;
  description: string | null;
  /**
   * Null when the component's properties give no fill that can be drawn.
   */
  specimen: Specimen | null;
}

interface KitRule {
  statement: string;
  stamp: string | undefined;
}

interface KitSystem {
  grounds: Swatch[];
  gradients: Swatch[];
  tokens: { name: string; value: string }[];
  components: KitComponent[];
  rules: KitRule[];
}

/**
 * The order here is the order on screen, and each key names a table of the spec.
 */
const tokenGroups = [
  { key: 'radii', label: 'Corners' },
  { key: 'spacing', label: 'Spacing' },
  { key: 'shadows', label: 'Shadow' },
] as const;

const isText = (value: unknown): value is string => typeof value === 'string';

/** The small design system that a kit has from its site. */
export function kitSystemView(kit: BrandKit): KitSystem {
  const spec = visibleSpec(kit);
  const { colors = [], components = [], gradients = {}, grounds = [] } = spec;
  const theme = specimenTheme(spec);
  // A value may be the name of a gradient, the name of a colour or CSS itself, and is tried in
  // that order.
  const cssOf = (value: string) => gradients[value] ?? colors.find(({ name }) => name === value)?.hex ?? value;
  // Rules must keep their number and order, because KitRules removes a rule by its place in this
  // list.
  return {
    grounds: grounds.flatMap(({ name, usage, value }) =>
      isText(value) ? [{ name: usage ? `${name} · ${usage}` : name, css: cssOf(value) }] : [],
    ),
    gradients: Object.entries(gradients).flatMap(([name, css]) => (isText(css) ? [{ name, css }] : [])),
    tokens: tokenGroups.flatMap(({ key, label }) =>
      Object.entries(spec[key] ?? {}).flatMap(([name, css]) =>
        isText(css) ? [{ name: `${label} · ${name.replaceAll(/[-_]/g, ' ')}`, value: tokenWords(css) }] : [],
      ),
    ),
    components: components.flatMap(({ description, name, props }) =>
      isText(name)
        ? [{ name, description: isText(description) ? description : null, specimen: componentSpecimen(props, theme) }]
        : [],
    ),
    rules: (kit.doc?.rules ?? []).map((rule) => ({ statement: rule.statement, stamp: ruleStamp(rule) })),
  };
}

/** "4.5cqw" is a share of the film's width. */
const tokenWords = (css: string) => css.replaceAll(/(\d+(?:\.\d+)?|\.\d+)cqw/g, '$1% of the video width');

/**
 * With a source the provenance comes first, then the check, then the enforcement; without one the
 * provenance is the last resort. A rule with none of the three has no stamp.
 */
const ruleStamp = ({ check_id: check, enforcement, provenance, source }: BrandRule): string | undefined =>
  source ? (provenance ?? check ?? enforcement) : (check ?? enforcement ?? provenance);
