import { DomainError } from '../../../core/domain/domain-error';

interface Turn {
  asker?: string;
  givenUp: AbortController;
  begin(): Promise<void>;
}

/**
 * Runs reads that go through years of records one after the other, since each may need much memory. The newest question
 * comes first. If a screen (`asker`) asks again, its earlier question is given up.
 */
export function inTurn() {
  let running: Turn | undefined;
  let waiting: Turn[] = [];

  function goOn() {
    running = waiting.pop();
    void running?.begin().then(goOn);
  }

  return <Answer>(asker: string | undefined, read: (givenUp: AbortSignal) => Promise<Answer>): Promise<Answer> => {
    const isOlder = (turn: Turn | undefined) => asker !== undefined && turn?.asker === asker;
    if (isOlder(running)) running?.givenUp.abort();
    for (const turn of waiting) if (isOlder(turn)) turn.givenUp.abort();
    waiting = waiting.filter((turn) => !isOlder(turn));
    return new Promise((resolve, reject) => {
      const givenUp = new AbortController();
      givenUp.signal.addEventListener('abort', () => reject(new DomainError('Se pidió otra consulta.')));
      waiting.push({ asker, givenUp, begin: () => read(givenUp.signal).then(resolve, reject) });
      if (!running) goOn();
    });
  };
}
