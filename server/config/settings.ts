import { isIP } from 'node:net';
import { resolve } from 'node:path';

const DATABASE_NAMES = {
  development: 'common_project_dev',
  test: 'common_project_test',
  production: 'common_project_prod',
};

/** A program on this machine can connect from either address. */
const LOOPBACK_ADDRESSES = ['127.0.0.1', '::1'];

/** Durations that `jsonwebtoken` accepts. */
const DURATION =
  /^\d*\.?\d+ *(seconds?|secs?|s|minutes?|mins?|m|hours?|hrs?|h|days?|d|weeks?|w|years?|yrs?|y)$/i;

/** Modifiers of SQLite's `datetime` that change the time zone. */
const TIME_MODIFIER = /^([+-]?\d+(\.\d+)? +(hour|minute)s?|[+-]\d\d:\d\d|localtime)$/i;

export type RunMode = keyof typeof DATABASE_NAMES;

/** Every setting of the server, read from the environment at each use. An empty variable counts as unset. */
export const settings = {
  get runMode(): RunMode {
    const mode = text('RUN_MODE') ?? 'development';
    if (mode in DATABASE_NAMES) return mode as RunMode;
    throw new Error(`RUN_MODE must be production, development or test, not "${mode}"`);
  },

  /** True if error responses contain the message and the stack. False if no run mode is set. */
  get exposesErrorDetails() {
    return text('RUN_MODE') === 'development';
  },

  /** A port, or the path of a local socket. */
  get port(): number | string {
    const value = text('PORT') ?? '3000';
    if (/[/\\]/.test(value)) return value;
    const port = Number(value);
    if (Number.isInteger(port) && port >= 0 && port < 65_536) return port;
    throw new Error(`PORT must be a number between 0 and 65535, not "${value}"`);
  },

  /** Browser origins outside private networks whose pages may call this server (CORS). */
  get clientOrigins() {
    const origins = [...list('CLIENT_URL'), ...list('CORS_ORIGINS')];
    return origins.map(origin => origin.replace(/\/$/, ''));
  },

  /** Addresses of the reverse proxies and load balancers whose `X-Forwarded-For` header is trusted. */
  get trustedProxies() {
    const proxies = list('TRUSTED_PROXIES');
    const invalid = proxies.find(proxy => !isIP(proxy.replace(/\/\d+$/, '')));
    if (invalid) throw new Error(`TRUSTED_PROXIES must hold addresses like 10.0.0.5, not "${invalid}"`);
    return LOOPBACK_ADDRESSES.some(address => proxies.includes(address))
      ? [...proxies, ...LOOPBACK_ADDRESSES]
      : proxies;
  },

  /** Signs the access tokens. */
  get jwtSecret() {
    return required('JWT_SECRET');
  },
  get jwtExpiresIn() {
    const duration = text('JWT_EXPIRES_IN') ?? '24h';
    // `jsonwebtoken` reads a number without a unit as milliseconds: with "24", every token would expire at once.
    const isLongEnough = DURATION.test(duration)
      ? Number.parseFloat(duration) > 0
      : Number(duration) >= 60_000;
    if (isLongEnough) return duration;
    throw new Error(`JWT_EXPIRES_IN must be a number with a unit, like "12h" or "7d", not "${duration}"`);
  },
  /** Encrypts the credentials of external services in the database. */
  get credentialsKey() {
    return required('CREDENTIALS_KEY');
  },

  /** External service that e-mails users a password reset link, and then sends the new password to this server. */
  get accountService() {
    return {
      url: text('ADMIN_PORTAL_URL')?.replace(/\/+$/, ''),
      sharedToken: text('ADMIN_INGEST_TOKEN'),
      timeout: Number(text('ADMIN_PORTAL_TIMEOUT_MS')) || 5000,
      environment: text('LUMIDORA_ENVIRONMENT') ?? text('RUN_MODE') ?? 'local',
    };
  },

  /** Language models that read documents, and their timeout in milliseconds. */
  get documentReading() {
    return {
      companyDocumentModel: text('OPENAI_DOCUMENT_MODEL') ?? settings.languageModel.name,
      invoiceModel: text('OPENAI_INVOICE_OCR_MODEL') ?? settings.languageModel.name,
      timeout: Number(text('OPENAI_DOCUMENT_TIMEOUT_MS')) || 60_000,
    };
  },

  /** Nequi, a mobile wallet whose payments can be looked up. */
  get nequi() {
    const isProduction = /^prod(uction)?$/i.test(text('NEQUI_ENVIRONMENT') ?? '');
    const domain = isProduction ? 'nequi.com' : 'sandbox.nequi.com';
    const tokenPath = isProduction ? '/oauth2/token?grant_type=client_credentials' : '/token';
    return {
      environment: isProduction ? 'production' : 'sandbox',
      authUrl: text('NEQUI_AUTH_URL') ?? `https://oauth.${domain}${tokenPath}`,
      apiBaseUrl: (text('NEQUI_API_BASE_URL') ?? `https://api.${domain}/payments/v2`).replace(/\/+$/, ''),
      statusPath: text('NEQUI_STATUS_PAYMENT_PATH') ?? '/-services-paymentservice-getstatuspayment',
      clientId: text('NEQUI_CLIENT_ID') ?? '',
      clientSecret: text('NEQUI_CLIENT_SECRET') ?? '',
      apiKey: text('NEQUI_API_KEY') ?? '',
      channel: text('NEQUI_CHANNEL') ?? 'MF-001',
      serviceName: text('NEQUI_STATUS_SERVICE_NAME') ?? 'PaymentService',
      serviceOperation: text('NEQUI_STATUS_SERVICE_OPERATION') ?? 'getStatusPayment',
      timeout: Number(text('NEQUI_REQUEST_TIMEOUT_MS')) || 20_000,
    };
  },

  /** SMTP server. No e-mail is sent unless host, user and password are set. */
  get mail() {
    const port = Number(text('SMTP_PORT')) || 465;
    const user = text('SMTP_USER');
    const address = text('SMTP_FROM_EMAIL') ?? user;
    return {
      host: text('SMTP_HOST'),
      port,
      /** TLS from the first byte. If false, STARTTLS is used when the server offers it. */
      secure: /^(1|true|yes|on)$/i.test(text('SMTP_SECURE') ?? String(port === 465)),
      user,
      password: text('SMTP_PASS'),
      from: { name: text('SMTP_FROM_NAME') ?? 'Lumidora', address },
      replyTo: text('SMTP_REPLY_TO') ?? address,
      timeout: Number(text('SMTP_TIMEOUT_MS')) || 15_000,
    };
  },

  /** Download links of the apps, for e-mails. */
  get downloads() {
    const web = text('LUMIDORA_WEB_URL');
    return {
      android: text('LUMIDORA_PLAY_STORE_URL') ?? text('LUMIDORA_ANDROID_DOWNLOAD_URL') ?? web,
      desktop: text('LUMIDORA_DESKTOP_DOWNLOAD_URL') ?? web,
    };
  },

  /** Release information for the clients of a platform. Settings of the platform override the general ones. */
  release(platform: string) {
    const own = (name: string) =>
      text(`LUMIDORA_${platform.toUpperCase()}_${name}`) ?? text(`LUMIDORA_${name}`);
    return {
      appName: text('LUMIDORA_APP_NAME') ?? 'Vantiro',
      channel: text('LUMIDORA_RELEASE_CHANNEL') ?? 'current',
      apiContractVersion: text('LUMIDORA_API_CONTRACT_VERSION') ?? '1',
      manifestUrl: own('MANIFEST_URL') ?? '',
      currentVersion: own('CURRENT_VERSION') ?? '0.0.6',
      minimumVersion: own('MIN_CLIENT_VERSION'),
      downloadUrl: own('DOWNLOAD_URL') ?? text('LUMIDORA_WEB_URL') ?? '',
    };
  },

  /** External service that receives an event for each stored sale; empty if there is none. */
  get billingConnectorUrl() {
    return text('BILLING_CONNECTOR_URL') ?? '';
  },

  /** External service that signs electronic invoices and submits them to the DIAN, the tax authority. */
  get dianBilling() {
    return {
      url: (text('DIAN_BILLING_API_URL') ?? text('FACTURACION_API_URL'))?.replace(/\/$/, ''),
      adminKey: text('DIAN_BILLING_ADMIN_KEY') ?? text('FACTURACION_ADMIN_KEY') ?? text('BILLING_ADMIN_KEY'),
      timeout: Number(text('DIAN_BILLING_TIMEOUT_MS')) || 20_000,
      /** Practice mode: this server accepts the invoices itself and sends them to no external service. */
      isStandIn: text('DIAN_STAND_IN') === '1',
    };
  },

  /** Language model for analyses and documents. The API key of a company overrides the server's. */
  get languageModel() {
    return {
      url: (text('OPENAI_BASE_URL') ?? 'https://api.openai.com/v1').replace(/\/+$/, ''),
      name: text('OPENAI_MODEL') ?? 'gpt-4o-mini',
      key: text('OPENAI_API_KEY') ?? text('OPENAI_KEY') ?? text('CHATGPT_API_KEY') ?? '',
      isOff: ['1', 'true'].includes(text('LUMIDORA_MOBILE_DISABLE_AI') ?? ''),
    };
  },

  /** Network interface on which the server listens on a phone. */
  get phoneHost() {
    return text('LUMIDORA_MOBILE_HOST') ?? '0.0.0.0';
  },
  /** Directory of the database and the uploads on a phone; unset on other platforms. */
  get phoneDataDir() {
    return text('LUMIDORA_MOBILE_DATA_DIR');
  },
  /** Each run mode has its own MySQL schema by default. */
  get database() {
    const defaultSchema = DATABASE_NAMES[settings.runMode];
    const dialect = text('DB_DIALECT')?.toLowerCase() ?? 'mysql';
    if (!['sqlite', 'mysql', 'mariadb'].includes(dialect)) {
      throw new Error(`DB_DIALECT must be sqlite or mysql, not "${dialect}"`);
    }
    return {
      dialect: dialect === 'sqlite' ? 'sqlite' : 'mysql',
      storage: text('DB_STORAGE') ?? resolve(settings.phoneDataDir ?? 'data', 'lumidora.sqlite'),
      server: {
        host: text('DB_HOST') ?? 'localhost',
        port: Number(text('DB_PORT')) || 3306,
        user: text('DB_USERNAME') ?? 'root',
        password: text('DB_PASSWORD') ?? '',
        database: text('DB_NAME') ?? defaultSchema,
      },
    };
  },

  get logLevel() {
    return text('LOG_LEVEL') ?? 'INFO';
  },

  get businessTimeZone() {
    return text('LUMIDORA_BUSINESS_TIME_ZONE') ?? text('LUMIDORA_TIME_ZONE') ?? 'America/Bogota';
  },
  /** Validated, because it becomes part of SQL statements. */
  get sqliteTimeModifier() {
    const modifier = text('LUMIDORA_SQLITE_TIME_MODIFIER') ?? '-5 hours';
    if (TIME_MODIFIER.test(modifier)) return modifier;
    throw new Error(`LUMIDORA_SQLITE_TIME_MODIFIER must read like "-5 hours", not "${modifier}"`);
  },

  /** Cache of the analysis results; `ttl` is in days. */
  get aiReportCache() {
    return {
      enabled: process.env.FORECAST_CACHE_ENABLED !== 'false',
      ttl: Number.parseInt(text('FORECAST_CACHE_TTL_DAYS') ?? '', 10) || 50,
    };
  },
};

/** Validates required settings at startup. The error names the setting or its invalid value. */
export function requireSettings() {
  const names = [
    'runMode',
    'port',
    'jwtSecret',
    'jwtExpiresIn',
    'trustedProxies',
    'database',
    'sqliteTimeModifier',
  ] as const;
  for (const name of names) settings[name];
  // Node.js on some phones has no `Intl`.
  if (typeof Intl !== 'undefined') Intl.DateTimeFormat('en', { timeZone: settings.businessTimeZone });
}

function text(name: string) {
  return process.env[name] || undefined;
}

function list(name: string) {
  const entries = text(name)?.split(',') ?? [];
  return entries.map(entry => entry.trim()).filter(Boolean);
}

function required(name: string) {
  const value = text(name);
  if (!value) throw new Error(`${name} is not set`);
  return value;
}
