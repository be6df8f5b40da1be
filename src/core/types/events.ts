import type { Actor } from './actor';
import type { Area } from './areas';
import type { EventContents, EventType } from './event-contents';

/** What happened to one record, as the event log keeps it and other terminals receive it. */
export interface DomainEvent<Payload = unknown> {
  tenantId: string;
  eventId: string;
  /** Equal to `eventId`. */
  idempotencyKey: string;
  aggregateId: string;
  aggregateType: string;
  schemaVersion: string;
  type: string;
  payload: Payload;
  deviceTs: string;
  actorId: string;
  terminalId: string;
}

/** What a command says about an event. Its id and time are added when it is created. */
export interface EventDraft<Name extends Area, Type extends EventType<Name>> {
  aggregateId: string;
  aggregateType: Name;
  type: Type;
  payload: EventContents[Name][Type];
  actor: Actor;
  terminalId: string;
  schemaVersion?: string | null;
}

/** The result of a command with an operation id. It is stored, so that the command isn't run again. */
export interface CompletedOperation {
  tenantId: string;
  deviceId: string;
  operationType: string;
  operationId: string;
  requestSchemaVersion: string;
  requestFingerprint: string;
  result: unknown;
  executedAt: string;
}
