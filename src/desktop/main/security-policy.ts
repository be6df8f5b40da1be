/** What a packaged terminal's page may load: itself, and pictures that it holds as text. Its fonts ship with it. */
export const CONTENT_SECURITY_POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self'",
  "img-src 'self' data:",
  "connect-src 'self' https:",
].join('; ');
