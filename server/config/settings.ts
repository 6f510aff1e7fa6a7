import { resolve } from 'node:path';

const DATABASE_NAMES = {
  development: 'common_project_dev',
  test: 'common_project_test',
  production: 'common_project_prod',
};

export type RunMode = keyof typeof DATABASE_NAMES;

/** Every setting of the server, read from the environment at each use. An empty variable counts as unset. */
export const settings = {
  get runMode(): RunMode {
    const mode = text('RUN_MODE') ?? 'development';
    if (mode in DATABASE_NAMES) return mode as RunMode;
    throw new Error(`RUN_MODE must be production, development or test, not "${mode}"`);
  },

  get port() {
    return text('PORT') ?? '3000';
  },

  /** Browser origins beyond the shop's own network whose pages may call this server. */
  get clientOrigins() {
    return [text('CLIENT_URL'), text('CORS_ORIGINS')]
      .join(',')
      .split(',')
      .map(origin => origin.trim().replace(/\/$/, ''))
      .filter(Boolean);
  },

  /** Signs the access tokens. */
  get jwtSecret() {
    return required('JWT_SECRET');
  },
  get jwtExpiresIn() {
    return text('JWT_EXPIRES_IN') ?? '24h';
  },
  /** Encrypts the credentials of outside services that the database holds. */
  get credentialsKey() {
    return required('CREDENTIALS_KEY');
  },

  /** The outside service that sends users a link to a new password, and then tells the server the password. */
  get accountService() {
    return {
      url: text('ADMIN_PORTAL_URL')?.replace(/\/+$/, ''),
      sharedToken: text('ADMIN_INGEST_TOKEN'),
      timeout: Number(text('ADMIN_PORTAL_TIMEOUT_MS')) || 5000,
      environment: text('LUMIDORA_ENVIRONMENT') ?? text('RUN_MODE') ?? 'local',
    };
  },

  /** The outside service that is told of every sale; empty where there is none. */
  get billingConnectorUrl() {
    return text('BILLING_CONNECTOR_URL') ?? '';
  },

  /** The outside service that signs the electronic invoices and hands them to the tax authority. */
  get dianBilling() {
    return {
      url: (text('DIAN_BILLING_API_URL') ?? text('FACTURACION_API_URL'))?.replace(/\/$/, ''),
      adminKey: text('DIAN_BILLING_ADMIN_KEY') ?? text('FACTURACION_ADMIN_KEY') ?? text('BILLING_ADMIN_KEY'),
      timeout: Number(text('DIAN_BILLING_TIMEOUT_MS')) || 20_000,
      /** Invoices are then only accepted here, for practice, and reach nobody. */
      isStandIn: text('DIAN_STAND_IN') === '1',
    };
  },

  /** The network interface on which a phone listens. */
  get phoneHost() {
    return text('LUMIDORA_MOBILE_HOST') ?? '0.0.0.0';
  },
  /** The directory that holds the database and the uploads of a phone; unset everywhere else. */
  get phoneDataDir() {
    return text('LUMIDORA_MOBILE_DATA_DIR');
  },
  /** The run mode selects the block of database settings: each has its own MySQL schema. */
  get database() {
    const defaultSchema = DATABASE_NAMES[settings.runMode];
    return {
      dialect: text('DB_DIALECT') === 'sqlite' ? 'sqlite' : 'mysql',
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
  get sqliteTimeModifier() {
    return text('LUMIDORA_SQLITE_TIME_MODIFIER') ?? '-5 hours';
  },

  /** How long the results of the analyses are kept, in days. */
  get aiReportCache() {
    return {
      enabled: process.env.FORECAST_CACHE_ENABLED !== 'false',
      ttl: Number.parseInt(text('FORECAST_CACHE_TTL_DAYS') ?? '', 10) || 50,
    };
  },
};

/** The server does not start without these; the error names the setting. */
export function requireSettings() {
  for (const name of ['runMode', 'jwtSecret'] as const) settings[name];
}

function text(name: string) {
  return process.env[name] || undefined;
}

function required(name: string) {
  const value = text(name);
  if (!value) throw new Error(`${name} is not set`);
  return value;
}
