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
    assets?: { path?: string; label?: string; note?: string; purpose_tag?: string; owner_added?: boolean }[];
    voice?: {
      tone?: string;
      say?: string[];
      never_say?: string[];
      tagline?: string | null;
      positioning?: string | null;
    };
    rules?: { id: string; statement: string }[];
  };
}

export interface BrandScan {
  status?: string;
  percent?: number;
  url?: string;
  early?: { colours?: { hex: string }[]; fonts?: { name: string }[]; marks?: { url: string }[] };
}

export interface BrandSpec {
  description?: string;
  colors?: { name: string; hex: string; role?: string }[];
  typography?: { role: string; font_family?: string; weight?: number }[];
  fonts?: { family: string; weight?: number; hosted_url?: string }[];
  marks?: { name: string; role?: string; kind?: string; note?: string }[];
  product_surfaces?: { name: string; label?: string; owner_added?: boolean }[];
  audio?: { name: string; label?: string; asset_path?: string; owner_added?: boolean }[];
  grounds?: Record<string, unknown>[];
  gradients?: Record<string, unknown>;
}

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
