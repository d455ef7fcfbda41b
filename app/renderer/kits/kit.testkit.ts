/*
 * Builds a kit for tests from one flat set of fields: those named in the parameters go to the kit
 * or its doc, and whatever is left becomes the spec. Optional ones that are not given are absent,
 * not undefined.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';

type Doc = NonNullable<BrandKit['doc']>;
type Parts = Doc['spec'] &
  Pick<BrandKit, 'name' | 'revision' | 'review' | 'summary' | 'setup_status'> &
  Pick<Doc, 'assets' | 'rules'>;

/** A kit made of what a test is about. */
export function kitOf({
  assets,
  name = 'Holm Ferries',
  review,
  revision = 1,
  rules,
  setup_status: setup,
  summary,
  ...spec
}: Parts): BrandKit {
  // The id is fixed, so a list row must be called "holm" to match this kit.
  return {
    brand_kit_id: 'holm',
    name,
    revision,
    ...(review && { review }),
    ...(summary && { summary }),
    ...(setup && { setup_status: setup }),
    doc: { spec, ...(assets && { assets }), ...(rules && { rules }) },
  };
}
