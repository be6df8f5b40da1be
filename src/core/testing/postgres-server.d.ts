declare module 'vitest' {
  export interface ProvidedContext {
    /** The folder of the server's socket. */
    postgresHost: string;
  }
}

export {};
