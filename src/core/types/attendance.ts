/** A worker's time at work, from a sign-in to its sign-out. */
export interface WorkSessionRow {
  workSessionId: string;
  cashierId: string;
  name: string;
  clockInAt: string;
  /** Where the worker clocked in: on the phone or at a terminal. */
  origen: 'celular' | 'caja';
  /** Absent while the worker has not clocked out. */
  clockOutAt?: string;
  /** Whole minutes. */
  durationMin?: number;
}
