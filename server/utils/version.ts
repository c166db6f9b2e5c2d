import paquete from '../../package.json' with { type: 'json' };

/** The shell that runs the server may name another version than the package. */
export const versionDeLaApp = (): string => process.env.TAVOL_APP_VERSION || paquete.version;
