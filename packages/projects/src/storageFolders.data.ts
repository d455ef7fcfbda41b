import type { StorageKind } from './list/storageUsage.ts';

/** The folders of the data folder, by what the Storage settings say of them. One that is not there counts nothing. */
export const appFolders: (Omit<StorageKind, 'paths'> & { names: string[] })[] = [
  { id: 'history', yours: true, names: ['histories'] },
  { id: 'kits', yours: true, names: ['brand-kits', 'brand-kit-media', 'brand-kit-context', 'styles'] },
  {
    id: 'models',
    yours: false,
    clearable: true,
    names: [
      ...['image-models', 'video-models', 'voice-models', 'podcast-models', 'textures', 'cli-browser', 'kokoro'],
      ...['background-removal', 'uv', 'uv-python', 'uv-tools', 'torch'],
    ],
  },
  {
    id: 'caches',
    yours: false,
    clearable: true,
    names: [
      ...['stills', 'catalog-stills', 'film-cache', 'moments', 'image-previews', 'background-pieces'],
      ...['rum', 'render-diagnostics', 'export-logs'],
    ],
  },
  {
    id: 'app',
    yours: false,
    names: [
      ...['runtimes', 'rife', 'computer-driver', 'catalog-previews', 'guides', 'fonts', 'browser'],
      ...['studio-diagnostics', 'diagnostic-uploads', 'logs'],
    ],
  },
];
