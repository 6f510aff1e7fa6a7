import type { ReactNode } from 'react';
import icon from '../../public/icon.svg';
import { LanguageSwitcher } from '../shell/LanguageSwitcher.tsx';
import { getClientVersion } from '../shell/start/appVersion.ts';
import './door.css';

/** What everybody sees before signing in: the awning of the shop, and below it one card. */
export function Door({ children }: { children: ReactNode }) {
  return (
    <div className="door">
      <header>
        <div className="awning" />
        <LanguageSwitcher />
        <p className="vantiro">
          <img src={icon} alt="" />
          Vantiro
        </p>
      </header>
      <main>{children}</main>
      <footer>Vantiro v{getClientVersion()}</footer>
    </div>
  );
}
