import type { Actor } from '../../../core/types/actor';
import type { CoreContext, TerminalContext } from '../../../core/types/context';
import type { ReadModelStore } from '../../../core/types/read-model-store';
import type { PackedAnswer } from '../../shell/packed-answer';
import type { CoreService } from './core-service';
import type { Answer, HeavyRead, Question } from './heavy-reads';
import { requireOwnRecords } from './own-records';

/*
 * Nearly all operations are made by one of these functions. Each adds what only the host knows, such as the worker on
 * shift. If the window sends a field with the same name, it is always replaced.
 */

/** What a command needs besides the window's own fields: who gives it, and at which terminal. */
export interface Signed {
  actor: Actor;
  terminalId: string;
}

export interface SignedWithSeries extends Signed {
  terminalSeries: string;
}

/** The window's request with the worker who is on shift at this moment, and with this terminal. */
export async function signed<Asked extends object>(service: CoreService, request: Asked): Promise<Asked & Signed> {
  requireOwnRecords(service, request);
  return { ...request, actor: await service.commandActor(), terminalId: service.terminalId };
}

export const signedWithSeries = async <Asked extends object>(
  service: CoreService,
  request: Asked,
): Promise<Asked & SignedWithSeries> => ({
  ...(await signed(service, request)),
  terminalSeries: service.terminalSeries,
});

/** A query over the current company. */
export const tenantQuery =
  <Args extends unknown[], Answer>(
    service: CoreService,
    query: (core: TerminalContext, tenantId: string, ...args: Args) => Promise<Answer>,
  ) =>
  async (...args: Args) =>
    query(service.requireContext(), service.tenantId, ...args);

/** A query that depends on who asks. */
export const actorQuery =
  <Query extends { actor: Actor }, Answer>(
    service: CoreService,
    query: (core: CoreContext, question: Query) => Promise<Answer>,
  ) =>
  async (question?: Omit<Query, 'actor'>) =>
    query(service.requireContext(), { ...question, actor: service.actor } as Query);

/**
 * An operation that runs in a thread beside the till. `packed` gives its answer as the thread has packed it for the
 * window.
 */
export interface HeavyOperation<Args extends unknown[], Answer> {
  (...args: Args): Promise<Answer>;
  packed(...args: Args): Promise<PackedAnswer | Answer>;
}

/**
 * A read that takes longer as a shop's history grows, so it runs in a thread beside the till. Some questions have short
 * answers: `here` reads those in the till's own thread, and answers undefined for all others.
 */
export function heavyRead<Args extends unknown[], Read extends HeavyRead>(
  { heavyReader }: CoreService,
  read: Read,
  question: (...args: Args) => [...Question<Read>],
  here: (...args: Args) => Promise<Answer<Read>> | undefined = () => undefined,
): HeavyOperation<Args, Answer<Read>> {
  return Object.assign(async (...args: Args) => here(...args) ?? heavyReader.read(read, ...question(...args)), {
    packed: async (...args: Args) => here(...args) ?? heavyReader.pack(read, ...question(...args)),
  });
}

type AfterTenant<Read extends HeavyRead> = Question<Read> extends [tenantId: string, ...infer Args] ? Args : never;

/** A heavy read over the current company. */
export const heavyTenantQuery = <Read extends HeavyRead>(
  service: CoreService,
  read: Read,
  here?: (...args: AfterTenant<Read>) => Promise<Answer<Read>> | undefined,
) => heavyRead(service, read, (...args) => [service.tenantId, ...args] as Question<Read>, here);

type AskedBy<Read extends HeavyRead> = Question<Read> extends [infer Query extends { actor: Actor }] ? Query : never;

/** A heavy read that depends on who asks. */
export const heavyActorQuery = <Read extends HeavyRead>(service: CoreService, read: Read) =>
  heavyRead(
    service,
    read,
    (question?: Omit<AskedBy<Read>, 'actor'>) => [{ ...question, actor: service.actor }] as Question<Read>,
  );

/** Records as the local store has them. */
export const storeRead =
  <Args extends unknown[], Answer>(
    service: CoreService,
    read: (store: ReadModelStore, tenantId: string, ...args: Args) => Promise<Answer>,
  ) =>
  async (...args: Args) =>
    read(service.requireContext().readModelStore, service.tenantId, ...args);

/**
 * The record, or null if it belongs to another company. The file holds several companies, and a read by id finds the
 * records of all of them. The window must only see those of the open one.
 */
export const own = async <Found extends { tenantId: string }>(reading: Promise<Found | null>, tenantId: string) => {
  const found = await reading;
  return found?.tenantId === tenantId ? found : null;
};

/** A command with the fields that the window sends. The worker and the terminal are added. */
export const command =
  <Command extends Signed, Answer>(
    service: CoreService,
    run: (core: CoreContext, command: Command) => Promise<Answer>,
  ) =>
  async (request: Omit<Command, keyof SignedWithSeries>) =>
    run(service.requireContext(), (await signed(service, request)) as Command);

/** A command that numbers a document with this terminal's series. */
export const commandWithSeries =
  <Command extends SignedWithSeries, Answer>(
    service: CoreService,
    run: (core: CoreContext, command: Command) => Promise<Answer>,
  ) =>
  async (request: Omit<Command, keyof SignedWithSeries>) =>
    run(service.requireContext(), (await signedWithSeries(service, request)) as Command);

/** A command about one record, of which the window sends only the id. */
export const idCommand =
  <Field extends string, Answer>(
    service: CoreService,
    field: Field,
    run: (core: CoreContext, command: Signed & Record<Field, string>) => Promise<Answer>,
  ) =>
  async (id: string) =>
    run(service.requireContext(), await signed(service, { [field]: id } as Record<Field, string>));

/**
 * The window says which supervisor has agreed. That is removed from the request unless this supervisor has entered
 * their PIN at this terminal.
 */
export function confirmed<Field extends string, Sent extends { [Name in Field]?: string }>(
  service: CoreService,
  request: Sent,
  field: Field,
): Sent {
  const authorizer = request[field];
  return { ...request, [field]: authorizer && service.confirmedAuthorizers.has(authorizer) ? authorizer : undefined };
}

/**
 * An operation after which the screens that name no areas load their data again: the notices, and the lists of what to
 * refill or order.
 */
export const raising =
  <Args extends unknown[], Answer>(service: CoreService, operation: (...args: Args) => Promise<Answer>) =>
  async (...args: Args) => {
    const answer = await operation(...args);
    service.raiseDataVersion();
    return answer;
  };

/** An operation whose answer isn't sent to the window. */
export const silent =
  <Args extends unknown[]>(operation: (...args: Args) => Promise<unknown>) =>
  async (...args: Args): Promise<void> => {
    await operation(...args);
  };

/** What the terminal does by itself, without the core. */
export const ofTerminal =
  <Args extends unknown[], Answer>(
    service: CoreService,
    act: (service: CoreService, ...args: Args) => Answer | Promise<Answer>,
  ) =>
  async (...args: Args) =>
    act(service, ...args);
