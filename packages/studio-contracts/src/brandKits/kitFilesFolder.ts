/** In a project: copies of what its brand kits hold, a folder for each kit. */
export const KIT_FILES = 'assets/brand-kit/';
