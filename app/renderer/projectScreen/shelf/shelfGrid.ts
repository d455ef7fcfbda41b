export const shelfGrid = 'grid grid-cols-2 content-start gap-x-2 gap-y-2.5 pt-1';
