/** Table cell with the name and address of a location. */
export const LocationCell = ({ place }: { place: { name: string; address: string | null } | null }) => (
  <>
    {place?.name}
    {place?.address && <p className="small-note cut">{place.address}</p>}
  </>
);
