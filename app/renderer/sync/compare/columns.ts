/** What the person has, what they can do, and what the others have: rows and choices stand in the same three columns. */
export const choiceColumns = 'grid grid-cols-[minmax(0,1fr)_256px_minmax(0,1fr)] items-center gap-x-5';
