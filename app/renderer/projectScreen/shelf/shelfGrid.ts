export const shelfGrid = 'grid grid-cols-[repeat(auto-fill,minmax(96px,1fr))] content-start gap-x-2 gap-y-2.5 pt-1';
