/** What a slice of the store writes by: it sees and changes its own fields alone. */
export type SetSlice<Slice> = (change: Partial<Slice> | ((slice: Slice) => Partial<Slice>)) => void;
