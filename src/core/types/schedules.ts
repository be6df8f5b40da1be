/** Monday 1 to Sunday 7. */
export type DiaSemana = 1 | 2 | 3 | 4 | 5 | 6 | 7;

/** Two 24-hour "HH:MM" times; a `hasta` before `desde` lies on the next day. */
export interface Turno {
  desde: string;
  hasta: string;
}

/** A worker's week; a day without a shift is off, an empty schedule is none. */
export type Horario = Partial<Record<DiaSemana, Turno>>;
