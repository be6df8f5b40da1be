/** What every command of a company holds on a server while it runs: it reads, decides and then writes. */
export const companyLock = (tenantId: string) => `company:${tenantId}`;
