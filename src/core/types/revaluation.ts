/** One rebuild of the cost of goods sold. */
export interface RevaluationRun {
  tenantId: string;
  runId: string;
  terminalId: string;
  triggeredBy: string;
  fromSaleCreatedAt?: string;
  startedAt: string;
  finishedAt: string;
  /** Sales looked at. */
  evaluated: number;
  /** Sales that got another cost. */
  changed: number;
}

/** A sale whose cost a rebuild changed. */
export interface RevaluationSaleDiff {
  tenantId: string;
  diffId: string;
  runId: string;
  saleId: string;
  saleCreatedAt: string;
  previousCostOfGoodsSold: number;
  nextCostOfGoodsSold: number;
  costDelta: number;
  previousMargin: number;
  nextMargin: number;
  marginDelta: number;
  recordedAt: string;
}
