import { Package, Wrench } from 'lucide-react';
import { useState } from 'react';
import { pictureAddress } from '../../shell/start/device.ts';
import type { Product } from '../catalogTypes.ts';

export function ProductPicture({ product }: { product: Pick<Product, 'image' | 'item_type'> }) {
  const [isMissing, setMissing] = useState(false);
  const address = pictureAddress(product.image);
  if (address && !isMissing) {
    return <img className="picture" src={address} alt="" loading="lazy" onError={() => setMissing(true)} />;
  }
  const Icon = product.item_type === 'service' ? Wrench : Package;
  return (
    <span className="picture">
      <Icon aria-hidden />
    </span>
  );
}
