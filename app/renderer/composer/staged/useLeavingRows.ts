import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useState } from 'react';

const leavingMs = 150;

/** A row that is taken out stays in its place for a moment, so that the eye can follow. */
export function useLeavingRows<Row extends { id: string }>(rows: readonly Row[]) {
  const [leaving, setLeaving] = useState<{ row: Row; place: number }[]>([]);
  const still = useReducedMotion();
  useEffect(() => {
    if (leaving.length === 0) return;
    const timer = setTimeout(() => setLeaving([]), leavingMs);
    return () => clearTimeout(timer);
  }, [leaving]);
  const gone = leaving.filter(({ row }) => !rows.some(({ id }) => id === row.id));
  return {
    drawn: gone.reduce((list, { place, row }) => list.toSpliced(place, 0, row), [...rows]),
    isLeaving: (id: string) => gone.some(({ row }) => row.id === id),
    leave: (row: Row, place: number) => still || setLeaving([...leaving, { row, place }]),
  };
}
