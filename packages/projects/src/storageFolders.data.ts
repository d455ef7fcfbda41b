import type { StorageKind } from './list/storageUsage.ts';

/** Folders of the data folder, by what the Storage settings say of them. All that is not named here is the app's own. */
export const appFolders: (Omit<StorageKind, 'paths'> & { names: string[] })[] = [
  { id: 'history', yours: true, names: ['histories'] },
  {
    id: 'kits',
    yours: true,
    names: [
      ...['brand-kits', 'brand-kit-media', 'brand-kit-context', 'styles'],
      ...['inspirations', 'library', 'own-voices', 'people', 'performers', 'references'],
    ],
  },
  {
    id: 'models',
    yours: false,
    clearable: true,
    names: [
      ...['image-models', 'video-models', 'voice-models', 'podcast-models', 'textures', 'cli-browser', 'kokoro'],
      ...['background-removal', 'lip-pass', 'uv', 'uv-python', 'uv-tools', 'torch'],
    ],
  },
  {
    id: 'caches',
    yours: false,
    clearable: true,
    names: [
      ...['stills', 'catalog-stills', 'film-cache', 'moments', 'image-previews', 'background-pieces'],
      ...['rum', 'render-diagnostics', 'export-logs', 'footage-copies', 'captures', 'style-extractions'],
      ...['lesson-downloads', 'lesson-drafts'],
    ],
  },
];
