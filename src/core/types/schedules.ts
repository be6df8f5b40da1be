/** Monday 1 to Sunday 7. */
export type DiaSemana = 1 | 2 | 3 | 4 | 5 | 6 | 7;

/** Two 24-hour "HH:MM" times. If `hasta` is before `desde`, it is on the next day. */
export interface Turno {
  desde: string;
  hasta: string;
}

/** A worker's week. A day without a shift is a day off. An empty schedule means that there is none. */
export type Horario = Partial<Record<DiaSemana, Turno>>;
