import type { Epoch } from '../units.ts';

/** As the service answers it: every field may be missing. */
export interface BrandKit {
  brand_kit_id: string;
  name?: string;
  /** Rises with every change; a write names the one it was based on. */
  revision?: number;
  setup_status?: 'in_progress' | 'success';
  identity_mark_id?: string;
  summary?: { scan?: BrandScan };
  review?: { item_id: string; status: string }[];
  doc?: {
    spec?: BrandSpec;
    /** `purpose_tag`: "SURFACE" for pictures of the product, "CONTEXT" for what every film made with the kit follows. */
    assets?: { path?: string; label?: string; note?: string; purpose_tag?: string; owner_added?: boolean }[];
    voice?: {
      tone?: string;
      say?: string[];
      never_say?: string[];
      tagline?: string | null;
      positioning?: string | null;
    };
    rules?: BrandRule[];
  };
}

export interface BrandRule {
  id: string;
  statement: string;
  /** Where it was read. */
  source?: string;
  provenance?: string;
  check_id?: string;
  enforcement?: string;
}

export interface BrandScan {
  job_id?: string;
  status?: string;
  percent?: number;
  url?: string;
  /** Why it ended early; "unscannable": the site lets nobody read it. */
  reason?: string;
  /** `type`: "logo" or "icon". */
  early?: { colours?: { hex: string }[]; fonts?: { name: string }[]; marks?: { type?: string; url: string }[] };
}

export interface BrandSpec {
  description?: string;
  /** `origin`: where it was found, in words. */
  colors?: { name: string; hex: string; role?: string; origin?: string; owner_added?: boolean }[];
  typography?: BrandTextStyle[];
  fonts?: { family: string; weight?: number; hosted_url?: string }[];
  marks?: BrandMark[];
  product_surfaces?: { name: string; label?: string; path?: string; owner_added?: boolean }[];
  audio?: { name: string; label?: string; asset_path?: string; owner_added?: boolean }[];
  /** `value`: as CSS knows it, or the name of a gradient; `colors`: the names of those in it. */
  grounds?: { name: string; usage?: string; value?: string; colors?: string[] }[];
  gradients?: Record<string, string>;
  radii?: Record<string, string>;
  spacing?: Record<string, string>;
  shadows?: Record<string, string>;
  components?: { name: string; description?: string; props?: Record<string, unknown> }[];
  /** Free room at the edges of a film, in percent of its width. */
  edge_padding?: number;
}

export interface BrandTextStyle {
  role: string;
  font_family?: string;
  weight?: number;
  /** Size in percent of the film's width. */
  cqw?: number;
  line_height?: number;
  tracking?: string;
  /** The name of a colour of the kit. */
  color?: string;
}

export interface BrandMark {
  name: string;
  /** As the review names it. */
  item_id?: string;
  path?: string;
  /** "found": seen on the site, and not taken into the kit. */
  origin?: string;
  role?: string;
  kind?: string;
  note?: string;
}

/** Stands for the kit that the workspace uses for its videos, whichever that is then. */
export const WORKSPACE_KIT = 'default';

export interface ListedKit {
  brand_kit_id: string;
  name: string;
  /** False: shared with the person. */
  owned: boolean;
  updated_at?: string | Epoch;
  setup_status?: BrandKit['setup_status'];
  delete_refusal?: string;
}

/** "kit" as the section: the whole kit. */
export interface BrandSelection {
  kitId: string;
  section: string;
  key?: string;
}
